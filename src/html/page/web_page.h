#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace rowvane {

class RVInstance;

// Returns the report as the content of a web page, according to its settings. html/script/README.md describes
// the elements and scripts of such a page.
std::u16string rvHtmlPage(RVInstance&);

// The rows and columns for a form of the host program, counted from 1. Numbers below 1 set no limit.
struct HtmlFormRequest {
    std::u16string action;  // of the form; if it is empty, only the inputs are written
    std::int32_t firstRow = 0, lastRow = 0, firstColumn = 0, lastColumn = 0;
};
// Returns nothing for a report without objects, and for one that consists of a graph, a document or rich
// text.
std::optional<std::u16string> generateHtmlForm(RVInstance&, const HtmlFormRequest&);

}  // namespace rowvane
