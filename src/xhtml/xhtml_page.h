#pragma once

#include <optional>
#include <string>

#include "platform/result.h"

namespace rowvane {

class RVInstance;

// The report as an XHTML page, to be put into a page of the program. Its styles and scripts stand in it, or
// in files where the settings publish them. Empty for reports without objects and for those that are one
// graph, document or text.
Result<std::u16string> rvXhtmlPage(RVInstance&);
// The same page, which the browser makes itself of data and an XSLT style sheet.
Result<std::u16string> rvXmlWebPage(RVInstance&);

struct PageTemplate {
    std::u16string page, rules;
};
// The page of one row, for a program that changes how all pages look. None for a report that has no such
// page, nor for a crosstab.
std::optional<PageTemplate> buildXhtmlTemplate(RVInstance&);

}  // namespace rowvane
