#pragma once

#include <optional>
#include <string>

#include "platform/print/printer.h"
#include "platform/result.h"

namespace rowvane {

class RVGob;
class RVInstance;

struct PrintOptions {
    // Shows how far the job is, with a button that cancels it.
    bool cancelDialog = false;
    // The caller's, on which a document is open; it stays open.
    Printer* printer = nullptr;
    // Without it, the one to print on. None: the printer that the report asks for.
    std::optional<PrinterName> name = {};
    // Prints only this object, and only the pages on which it stands.
    const RVGob* only = nullptr;
};

// Lays the report out for paper and prints the pages that its settings ask for, in as many copies. The owner
// is told of the start, of every page, which it may leave out, and of the end. Messages are handled between
// the pages, so the control may go away: InstanceDestroyed. After an error there is no document.
Status printReport(RVInstance&, const PrintOptions& = {});

// How many pages it would print; 0 without a printer.
int rvPrintPageCount(RVInstance&);

// Adds a line to what the control says when a job is done: something isn't there that should be printed.
void tellMissing(RVInstance&, const std::u16string& line);

// The running job ends before its next page. False when nothing is printed.
bool cancelPrinting(RVInstance&);

}  // namespace rowvane
