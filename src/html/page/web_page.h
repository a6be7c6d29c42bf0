#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace rowvane {

class RVInstance;

// The report as the content of a web page, as its settings want it: html/script/README.md tells what page and
// script know of each other.
std::u16string rvHtmlPage(RVInstance&);

// Rows as inputs for a form of the program. Rows and columns count from 1; below that everything is meant.
struct HtmlFormRequest {
    std::u16string action;  // of the form; without one there is none
    std::int32_t firstRow = 0, lastRow = 0, firstColumn = 0, lastColumn = 0;
};
// Nothing for a report without objects, and for those that are one graph, document or text.
std::optional<std::u16string> generateHtmlForm(RVInstance&, const HtmlFormRequest&);

}  // namespace rowvane
