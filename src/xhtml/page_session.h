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

// One page of a session, which is a series of pages of the same report. They share the style sheet and the
// script of the control, if possible. Each page has its own files for its rows, which are deleted after some
// time.
class PageSession {
 public:
    // A complete page, or data and a style sheet from which the browser generates the page.
    enum class Form : std::uint8_t { Page, Data };

    PageSession(RVInstance&, const PageSettings&, const PageFiles&, Form);

    bool isFirst() const { return isFirst_; }
    const std::u16string& number() const { return number_; }  // of this page
    bool needsStyles(const CssRules&, const DataSheet&);
    // Cancels the page if it couldn't be created.
    void cancel();

    // Adds the style sheet to the page, or publishes it and adds a link.
    Status linkStyles(std::u16string& page, const CssRules&, const DataSheet*, std::u16string_view id);
    // The XSLT style sheet that generates the page from its data. Its address is only valid after linkStyles
    // and, if it is new, writeTransform.
    PageFile transform() const;
    Status writeTransform(std::string_view text);
    // Add the script of the control and that of the rows to the page, or publish them and add a link.
    Status writeControlScript(std::u16string& page, const PageShell&, std::u16string_view code) const;
    Status writeRowsScript(std::u16string& page, const PageShell&, std::u16string_view id,
                           std::u16string_view code) const;

 private:
    void removeOldFiles() const;
    void chooseStyleSheet(const CssRules&, const DataSheet*);
    Status writeStyles(std::string_view text, std::size_t cut);

    RVInstance& instance_;
    const PageSettings& settings_;
    const PageFiles& files_;
    const Form form_;
    bool isFirst_ = false, writesStyles_ = true, isNumbered_ = true;
    std::uint64_t pagesBefore_ = 0;  // the value for the previous page
    // The numbers in the names of this page's files, and of those that the pages of the session share. The
    // latter is empty if all sessions share these files.
    std::u16string number_, sessionNumber_;
};

}  // namespace rowvane
