#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

// The grid in which people type criteria for what a control retrieves: a column for each of the control's,
// with the same numbers. It can stand in any window.

// Its definition. The criteria may name the arguments, as ":name".
Result<std::u16string> criteriaSyntax(const RVInstance& control, std::u16string_view select,
                                      std::vector<RVArgument> arguments = {});

enum class CriteriaFor : bool { MarkedColumns, AllColumns };
// Turns it to its cells, with the criteria of the last time. Only columns with criteria.dialog=yes are shown
// unless all are wanted.
void modifyCriteriaReport(const RVInstance& control, RVInstance& report, CriteriaFor);

// Whether all criteria make sense and none is missing; otherwise people are told and stand at its cell.
bool acceptCriteria(RVInstance& control, RVInstance& report);

// Remembers them for the next time.
void saveCriteria(RVInstance& control, const RVInstance& report);

}  // namespace rowvane
