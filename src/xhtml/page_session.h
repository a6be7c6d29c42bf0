#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/result.h"
#include "xhtml/css_rules.h"
#include "xhtml/page_files.h"

namespace rowvane {

class DataSheet;
class PageShell;
class RVInstance;
struct PageSettings;

// One page of several that people see of a report. Pages of one session share their style sheet and the
// script of the control; each has rows of its own, whose files stay for a while.
class PageSession {
 public:
    // Of a page that is complete, or of one that the browser makes of data and a style sheet for them.
    enum class Form : std::uint8_t { Page, Data };

    PageSession(RVInstance&, const PageSettings&, const PageFiles&, Form);

    bool isFirst() const { return isFirst_; }
    const std::u16string& number() const { return number_; }  // of this page
    bool needsStyles(const CssRules&, const DataSheet&);
    // There is no page after all.
    void takeBack();

    // Puts the style sheet into the page, or a link to its file.
    Status linkStyles(std::u16string& page, const CssRules&, const DataSheet*, std::u16string_view id);
    // The style sheet that makes the page of its data: where it stands, once it is written.
    PageFile transform() const;
    Status writeTransform(std::string_view text);
    // The script of the control, and that of the rows.
    Status writeControlScript(std::u16string& page, const PageShell&, std::u16string_view code) const;
    Status writeRowsScript(std::u16string& page, const PageShell&, std::u16string_view id,
                           std::u16string_view code) const;

 private:
    void removeOldFiles() const;
    void choose(const CssRules&, const DataSheet*);
    Status writeStyles(std::string_view text, std::size_t cut);

    RVInstance& instance_;
    const PageSettings& settings_;
    const PageFiles& files_;
    const Form form_;
    bool isFirst_ = false, writesStyles_ = true, isNumbered_ = true;
    std::uint64_t pagesBefore_ = 0;  // as the page before counted
    // Of this page, and for files that the pages share; nothing where all sessions do.
    std::u16string number_, ofSession_;
};

}  // namespace rowvane
