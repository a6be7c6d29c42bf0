#pragma once

#include <cstdint>

#include "rowvane/desktop.h"

class Front;

// These functions implement printing for RVDesktop: the print dialog, the printers and their paper, and
// printing.
std::int32_t setUpPrint(const Front&, RVPrintQuestion&);
const char16_t* choosePrinter(const Front&, RVHandle owner, const char16_t* current);
std::int32_t hasPrinter(const char16_t* name);
std::int32_t paperBorder(const char16_t* printer, RVPaper&);
std::int32_t print(const Front&, const RVPrintJob&);
