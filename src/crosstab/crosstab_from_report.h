#pragma once

#include <memory>

namespace rowvane {

class RVInstance;

enum class CrosstabColumns { Stay, FollowRows };

// The crosstab that a report in another style describes by a crosstab object in its foreground, with columns
// for the rows that the report shows. Null without such an object or rows, or when its lists don't fit them.
std::unique_ptr<RVInstance> crosstabFromReport(const RVInstance&, CrosstabColumns);

}  // namespace rowvane
