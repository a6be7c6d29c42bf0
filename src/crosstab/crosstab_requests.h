#pragma once

#include <string>
#include <string_view>

namespace rowvane {

class RVInstance;

// Describe and Modify for host programs. The generated columns of a crosstab change with its rows. So these
// functions read and change its definition, unless "rowvane.crosstab.staticmode" is on.
std::u16string describeReport(RVInstance&, std::u16string_view request);
std::u16string modifyReport(RVInstance&, std::u16string_view statements);

// Returns a definition that contains the current columns of a crosstab and doesn't change them. Returns an
// empty string if there are no rows.
std::u16string staticDefinition(RVInstance& crosstab);

}  // namespace rowvane
