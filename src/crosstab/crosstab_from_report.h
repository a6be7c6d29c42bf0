#pragma once

#include <memory>

namespace rowvane {

class RVInstance;

enum class CrosstabColumns { Stay, FollowRows };

// Creates the crosstab that a report in another style describes in a crosstab object in its foreground. Its
// columns are generated from the rows of this report. Returns null if there is no such object, if the report
// has no rows, or if the lists aren't valid.
std::unique_ptr<RVInstance> crosstabFromReport(const RVInstance&, CrosstabColumns);

}  // namespace rowvane
