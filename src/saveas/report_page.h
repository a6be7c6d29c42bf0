#pragma once

#include <functional>
#include <string>
#include <string_view>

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


// The address under which a formatter finds a picture; empty to leave it out.
using FoPictureAddress = std::function<std::u16string(std::u16string_view fileName)>;
// The report as an XSL-FO document, from which formatters make pages. Empty for reports that have none: those
// without objects and those that are one graph, document or text, or hold only other reports. Implemented in html/.
std::u16string rvXslFo(RVInstance&, const FoPictureAddress& = {});

}  // namespace rowvane
