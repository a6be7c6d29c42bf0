#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/files.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Writes the report as a web page. A single table reproduces its layout. Implemented in html/.
Status saveHtmlTable(RVInstance&, const std::string& path, TextEncoding);

// Writes the report as a standalone web page. The user can edit it if the definition allows this. Implemented
// in html/.
Status saveHtmlPage(RVInstance&, const std::string& path, TextEncoding);

// The characters between the texts of a report that is saved as text.
struct TextLayout {
    std::u16string separator;  // after each text
    std::u16string qualifier;  // before and after each text
    std::u16string lineEnd;
    bool keepsLineBreaks = false;  // false: line breaks in a text are replaced with spaces
};
// Writes each line of the report as a line of text. Implemented in html/.
Status saveFormattedText(RVInstance&, const std::string& path, const TextLayout&, TextEncoding);

// Returns the address from which a formatter loads a picture. Returns an empty string to omit the picture.
using FoPictureAddress = std::function<std::u16string(std::u16string_view fileName)>;
// Returns the report as an XSL-FO document, which formatters convert to pages. Returns an empty string if
// that isn't possible: for reports without objects, for a single graph, document or rich text, and for
// reports that only contain other reports. Implemented in html/.
std::u16string rvXslFo(RVInstance&, const FoPictureAddress& = {});

}  // namespace rowvane
