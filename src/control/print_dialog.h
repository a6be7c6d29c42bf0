#pragma once

namespace rowvane {

class RVInstance;

// These functions ask the user for print settings, and store them in the settings of the report. This doesn't
// mark the definition as modified. They return false if the user cancels, and throw InstanceDestroyed if the
// control is destroyed meanwhile.

// Shows the print dialog of the desktop, which lists its printers.
bool runDesktopPrintDialog(RVInstance&);
// Shows the dialog of the library, which can also print to a file.
bool rvPrintDialog(RVInstance&);

}  // namespace rowvane
