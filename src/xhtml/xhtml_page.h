#pragma once

#include <optional>
#include <string>

#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Returns the report as XHTML that can be inserted into a web page of the host program. Styles and scripts
// are included, or published as files if the settings specify this. Returns an empty string for reports
// without objects, and for those that consist of a single graph, document or rich text.
Result<std::u16string> rvXhtmlPage(RVInstance&);
// Returns a page that the browser generates from data and an XSLT style sheet.
Result<std::u16string> rvXmlWebPage(RVInstance&);

struct PageTemplate {
    std::u16string page, rules;
};
// Returns a page with one row, as a template that the host program can change. Returns nothing for crosstabs
// and for reports that have no such page.
std::optional<PageTemplate> buildXhtmlTemplate(RVInstance&);

}  // namespace rowvane
