#pragma once

namespace rowvane {

class RVInstance;

// What people are asked before a report is printed. Their answers stay in the settings of the report, which
// doesn't count as modified by them. False when they cancelled. Both may end the control: InstanceDestroyed.

// The desktop's own dialog, which knows its printers.
bool runDesktopPrintDialog(RVInstance&);
// That of the library, which can also print into a file.
bool rvPrintDialog(RVInstance&);

}  // namespace rowvane
