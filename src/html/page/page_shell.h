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

// The parts of a page around a report that sends something back: the form that is sent, the scripts, and the
// elements that open on top of the page.
class PageShell {
 public:
    // Must be created before the report is written: on a page without a script, buttons are links that
    // contain the context.
    explicit PageShell(PageWork&, HtmlWriter::Reader = HtmlWriter::Reader::OfHtml);

    const std::u16string& context() const { return context_; }
    void writeSubmitForm(std::u16string& page) const;
    // Writes the four scripts of the library and the script of the definition, as addresses or as text.
    void writeLibrary(std::u16string& page) const;
    // Writes a script in its element.
    void writeScript(std::u16string& page, std::u16string_view code, std::u16string_view id = {}) const;
    // Writes the start of a script element. The caller then writes the script directly to the page. It may
    // only contain values, because these can't end the script.
    void openScript(std::u16string& page, std::u16string_view id = {}) const;
    void closeScript(std::u16string& page) const;
    // Returns the elements that open on top of the report or mark something in it: lists that are reports,
    // the calendar, and the marker of the current row.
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
