#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// Shows a dialog in which the user enters criteria for a select. It offers every column, and the criteria can
// refer to the arguments.
//
// Returns one line for each row of criteria, with tabs between the columns. Returns nothing if the user
// canceled.
std::optional<std::u16string> askForCriteria(RVInstance&, std::u16string_view select,
                                             std::vector<RVArgument> arguments);

// The same dialog as a page of a property sheet; this struct is the parameter of the page. `changed` is
// called after the control has stored new criteria.
struct CriteriaPage {
    RVInstance& control;
    std::u16string select;
    std::vector<RVArgument> arguments;
    std::function<void()> changed;
    WindowHandle report = {};  // only valid while the page exists
};
LResult RV_PSXcritDlgProc(WindowHandle page, unsigned message, WParam, LParam);

}  // namespace rowvane
