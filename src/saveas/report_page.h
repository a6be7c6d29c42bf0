#pragma once

#include <string>

#include "platform/files.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Writes the report as a web page with one table that shows it as it is laid out. Implemented in html/.
Status saveHtmlTable(RVInstance&, const std::string& path, TextEncoding);

}  // namespace rowvane
