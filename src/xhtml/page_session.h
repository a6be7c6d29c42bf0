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

// One page of several that a person sees of a report. Pages of one session share their style sheet and the
// script of the control; each has rows of its own, whose files go with the next page.
class PageSession {
 public:
    // Of a page that is complete, or of one that the browser makes of data and a style sheet for them.
    enum class Form : std::uint8_t { Page, Data };

    PageSession(RVInstance&, const PageSettings&, const PageFiles&, Form);

    bool isFirst() const { return isFirst_; }
    // Of this page, of the session, and for the files that the pages may share; none where all sessions do.
    const std::u16string& number() const { return number_; }
    const std::u16string& ofSession() const { return ofSession_; }
    const std::u16string& ofStyles() const { return ofStyles_; }
    // Whether the shared files have to be written, once it is known how the page looks.
    bool writesStyles() const { return writesStyles_; }
    bool needsStyles(const CssRules&, const DataSheet&);
    // There is no page after all.
    void takeBack();

    // Puts the style sheet into the page, or a link to its file.
    Status linkStyles(std::u16string& page, const CssRules&, const DataSheet*, std::u16string_view id);
    // The same for a script; `isNew` when its file has to be written.
    Status writeScript(std::u16string& page, const PageShell&, const PageFile&, std::u16string_view id,
                       std::u16string_view code, bool isNew) const;

 private:
    void choose(const CssRules&, const DataSheet*);
    void removeOldStyles() const;

    RVInstance& instance_;
    const PageSettings& settings_;
    const PageFiles& files_;
    const Form form_;
    bool isFirst_ = false, writesStyles_ = true, isNumbered_ = true;
    std::u16string number_, ofSession_, ofStyles_;
};

}  // namespace rowvane
