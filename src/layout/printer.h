#pragma once

#include <memory>
#include <string>

#include "platform/print/printer.h"
#include "platform/window/user_interface.h"

namespace rowvane {

class RVInstance;

// What stays empty on each side of the area on which a device can draw, in its pixels.
struct PageMargins {
    int left = 0, top = 0, right = 0, bottom = 0;
};

// What printers and viewers call the document.
std::u16string documentTitle(const RVInstance&);

// The printer that a report asks for, set up as the report wants it.
class RVPrinter {
 public:
    explicit RVPrinter(RVInstance& instance) : instance_(instance) {}

    // Null when there is no such printer. Layouts do with what is known of those of the desktop.
    std::unique_ptr<Printer> GetPrinterDC(PrinterLookup = PrinterLookup::Known);
    // What the report asks for beyond the printer's own settings.
    DEVMODE BuildDevMode() const;
    PageMargins ComputePageMargins(const DeviceFacts&) const;

    // Of the printer that was made last.
    const PrinterName& name() const { return name_; }
    // Whether it takes finished documents, in place of writing them.
    bool isOfDesktop() const { return isOfDesktop_; }
    // Whether it is the printer that makes several copies of each page.
    bool makesCopies() const;

 private:
    RVInstance& instance_;
    PrinterName name_;
    bool isOfDesktop_ = false;
};

}  // namespace rowvane
