#pragma once

#include <string>
#include <string_view>

namespace rowvane {

class RVInstance;

// Describe and Modify as hosts call them. The columns of a crosstab come and go with its rows, so its
// definition answers for it and takes the changes, unless "rowvane.crosstab.staticmode" is on.
std::u16string describeReport(RVInstance&, std::u16string_view request);
std::u16string modifyReport(RVInstance&, std::u16string_view statements);

// A crosstab's columns as they are now, in a definition of their own that keeps them. Empty without rows.
std::u16string staticDefinition(RVInstance& crosstab);

}  // namespace rowvane
