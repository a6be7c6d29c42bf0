#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "platform/print/printer.h"
#include "platform/window/user_interface.h"

namespace rowvane {

class RVInstance;

// The distances between the edges of a page and an inner area, in device pixels.
struct PageMargins {
    int left = 0, top = 0, right = 0, bottom = 0;
};

// Values of PrintSettings::paperSize for a paper of any size. The others are the codes of standard sizes.
constexpr int customPaperInUnits = 255, customPaperInMillimeters = 256;

// Returns the title of the document for printers and viewers.
std::u16string documentTitle(const RVInstance&);

// The printer of a report, with its print settings.
class RVPrinter {
 public:
    explicit RVPrinter(RVInstance& instance) : instance_(instance) {}

    // Opens the printer. Returns null if it doesn't exist. For layouts, the cached data of a desktop printer
    // is sufficient.
    std::unique_ptr<Printer> GetPrinterDC(PrinterLookup = PrinterLookup::Known);
    // Returns the print settings of the report. Only the members that it specifies are set.
    DEVMODE BuildDevMode() const;
    // Returns PrintSettings::duplex. Label sheets are printed on one side, unless the report specifies
    // another value.
    std::int32_t duplex() const;
    PageMargins ComputePageMargins(const DeviceFacts&) const;
    // Returns a job with the print settings of the report, which the printer has completed if it belongs to
    // the desktop. The caller sets its path. `chosen` are DesktopPrintJob::moreSettings if the user has
    // confirmed the print dialog of the desktop for this job.
    DesktopPrintJob desktopJob(const std::optional<std::string>& chosen = {}) const;

    // The name of the printer that GetPrinterDC() has opened last.
    const PrinterName& name() const { return name_; }
    // Returns whether this printer belongs to the desktop, which prints complete PDF files.
    bool isOfDesktop() const { return isOfDesktop_; }
    // Returns whether the printer makes the copies of each page. Otherwise, the pages must be printed
    // repeatedly.
    bool makesCopies() const;

 private:
    RVInstance& instance_;
    PrinterName name_;
    bool isOfDesktop_ = false;
};

}  // namespace rowvane
