#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// For those who write a select: the criteria themselves, a line for each row with tabs between the columns.
// They may name the arguments, and concern every column. None when people cancelled.
std::optional<std::u16string> askForCriteria(RVInstance&, std::u16string_view select,
                                             std::vector<RVArgument> arguments);

// The same on a page of a property sheet, whose record it is. `changed` hears of new criteria, which the
// control keeps.
struct CriteriaPage {
    RVInstance& control;
    std::u16string select;
    std::vector<RVArgument> arguments;
    std::function<void()> changed;
    WindowHandle report = {};  // while the page is there
};
LResult RV_PSXcritDlgProc(WindowHandle page, unsigned message, WParam, LParam);

}  // namespace rowvane
