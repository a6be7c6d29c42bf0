#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/attributes/expr_root.h"
#include "html/page/element_writer.h"

namespace rowvane {

class RVInstance;
struct PageWork;

// What stands around a report that sends something back: where to and what, the scripts, the elements that
// open over the page.
class PageShell {
 public:
    // Comes first: buttons of a page without a script are links that hold the context.
    explicit PageShell(PageWork&, HtmlWriter::Reader = HtmlWriter::Reader::OfHtml);

    const std::u16string& context() const { return context_; }
    void writeSubmitForm(std::u16string& page) const;
    // The four scripts of the library and the one of the definition: by their addresses, or as they are.
    void writeLibrary(std::u16string& page) const;
    // A script in its element.
    void writeScript(std::u16string& page, std::u16string_view code, std::u16string_view id = {}) const;
    // The same around what stands in the page already: values, which have no sign that could end a script.
    void openScript(std::u16string& page, std::u16string_view id = {}) const;
    void closeScript(std::u16string& page) const;
    // What opens or lies over the report: the lists of columns that are reports, the calendar, and what marks
    // the current row.
    using WriteList = std::function<std::u16string(RVInstance& report, std::u16string_view name)>;
    std::u16string openingElements(const WriteList&) const;

 private:
    void prepareActionLinks();
    void writeRowIndicator(HtmlWriter&) const;
    void writeLists(HtmlWriter&, const WriteList&) const;
    bool writeScriptFile(std::u16string& page, const RVAttribute& file) const;

    PageWork& work_;
    const HtmlWriter::Reader reader_;
    std::u16string address_, context_;
    std::vector<std::pair<std::u16string, std::u16string>> arguments_;
};

}  // namespace rowvane
