#pragma once

#include <string>

#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Saves the report as an XSL-FO document.
Status saveXslFo(RVInstance&, const std::string& path);
// Saves the report as PDF. Depending on its PDF settings, it contains the printed pages, or an external
// formatter converts the XSL-FO document.
Status savePdf(RVInstance&, const std::string& path);

}  // namespace rowvane
