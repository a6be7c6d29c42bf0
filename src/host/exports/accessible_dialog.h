#pragma once

#include <cstdint>
#include <string>

#include "platform/window/window.h"
#include "rowvane/accessible.h"

namespace rowvane {

// The functions for the controls of a dialog. Reports in the dialog have their own functions.
extern const RVAccessible accessibleDialog;

// Returns the text of a button, or the texts in the line before a field or report.
std::u16string nameInDialog(WindowHandle child);

// Implements RVAccessible.selection for a field. Returns RV_ERR_FAILED if `editor` is another window or null.
std::int32_t selectionIn(WindowHandle editor, std::int32_t* start, std::int32_t* end);

}  // namespace rowvane
