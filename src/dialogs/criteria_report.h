#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

// The grid in which the user enters criteria for a retrieve. It has the same columns as the control, with the
// same numbers, and can be shown in any window.

// Returns the definition of the grid. The criteria can refer to arguments, as in ":name".
Result<std::u16string> criteriaSyntax(const RVInstance& control, std::u16string_view select,
                                      std::vector<RVArgument> arguments = {});

enum class CriteriaFor : bool { MarkedColumns, AllColumns };
// Prepares the grid, and fills in the criteria that were used last. Shows all columns, or only those with
// criteria.dialog=yes.
void modifyCriteriaReport(const RVInstance& control, RVInstance& report, CriteriaFor);

// Returns whether all criteria are valid and none is missing. If not, shows a message and moves the user to
// the cell.
bool acceptCriteria(RVInstance& control, RVInstance& report);

// Stores the criteria for the next time.
void saveCriteria(RVInstance& control, const RVInstance& report);

}  // namespace rowvane
