#pragma once

#include <string>

#include "platform/files.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Writes the report as a web page with one table that shows it as it is laid out. Implemented in html/.
Status saveHtmlTable(RVInstance&, const std::string& path, TextEncoding);

// Writes the report as a web page by itself, which people edit where the definition says so. Implemented in html/.
Status saveHtmlPage(RVInstance&, const std::string& path, TextEncoding);

// What stands around the texts of a report that is saved as text.
struct TextLayout {
    std::u16string separator;  // behind each
    std::u16string qualifier;  // on both sides of each
    std::u16string lineEnd;
    bool keepsLineBreaks = false;  // otherwise those in a text become blanks
};
// Writes a line for each line of the report. Implemented in html/.
Status saveFormattedText(RVInstance&, const std::string& path, const TextLayout&, TextEncoding);

}  // namespace rowvane
