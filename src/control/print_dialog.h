#pragma once

#include <optional>

#include "paint/print_choice.h"

namespace rowvane {

// These functions ask the user for print settings. They return those for the next job, and store the others,
// such as the printer, in the settings of the report. This doesn't mark the definition as modified. They
// return nothing if the user cancels, and throw InstanceDestroyed if the control is destroyed meanwhile.

// Shows the print dialog of the desktop, which lists its printers.
std::optional<PrintChoice> runDesktopPrintDialog(RVInstance&);
// Shows the dialog of the library, which can also print to a file.
std::optional<PrintChoice> rvPrintDialog(RVInstance&);

}  // namespace rowvane
