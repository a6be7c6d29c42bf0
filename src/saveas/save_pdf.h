#pragma once

#include <string>

#include "platform/result.h"

namespace rowvane {

class RVInstance;

// The report as a document for XSL-FO formatters.
Status saveXslFo(RVInstance&, const std::string& path);
// The printed pages, or what a formatter makes of that document, as the report's settings for PDF have it.
Status savePdf(RVInstance&, const std::string& path);

}  // namespace rowvane
