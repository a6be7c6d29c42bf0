#include "xhtml/page_session.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "core/attributes/attribute_table.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "html/markup.h"
#include "html/page/looks.h"
#include "html/page/page_settings.h"
#include "html/page/page_shell.h"
#include "html/page/row_context.h"
#include "html/page/served_pages.h"
#include "platform/clock.h"
#include "platform/text/text.h"
#include "platform/values/format_code.h"
#include "xhtml/data_sheet.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

// Longer style sheets are split, because some browsers ignore the rules after this length.
constexpr std::size_t longestStyleSheet = 180224;

// The time in milliseconds for which the files of a page are kept. Another request may still need them, and
// users go back in the browser.
constexpr std::uint32_t fileLifetime = 60 * 60 * 1000;

// Returns whether the style or position of an object can differ between rows. For pages that the browser
// generates, also returns whether its elements can differ, because they couldn't be generated with the style
// sheet of another page.
bool styleDependsOnRow(const RVInstance& instance, bool isData) {
    if (!instance.selectedRows.empty() || !instance.table->rowHeights.empty()) return true;
    constexpr std::u16string_view others[] = {u"text", u"expression", u"visible",
                                              u"tag",  u"protect",    u"pointer"};
    for (const RVBand* band : instance.bands()) {
        if (band->heightAutosize || (band->color && !band->color->isLiteral())) return true;
        for (const auto& object : band->objects()) {
            bool depends = object->heightAutosize || object->slideLeft || object->slideUp != SlideUp::No;
            forEachExpression(object->attributes(), object->self(),
                              [&](RVAttribute& value, const Attribute& row) {
                                  const std::u16string_view name = row.name;
                                  if (name == u"format")
                                      depends = depends || !value->isLiteral() || hasColor(value->source);
                                  else if (isData && name == u"html.valueishtml")
                                      depends = depends || rvExprEvalIntAttr(instance, value) != 0;
                                  else if (isData && name == u"html.link")
                                      depends = depends || !value->isLiteral();
                                  else if (!name.starts_with(u"html.") &&
                                           std::ranges::find(others, name) == std::end(others))
                                      depends = depends || !value->isLiteral();
                              });
            if (depends) return true;
        }
    }
    return false;
}

std::u16string text(std::uint64_t number) {
    return number == 0 ? std::u16string() : fromUtf8(std::to_string(number));
}

void appendScriptLink(std::u16string& page, const PageFile& file, std::u16string_view id) {
    page += u"<script";
    if (!id.empty()) page.append(u" id=\"").append(id).append(u"\"");
    appendEscaped(page += u" type=\"text/javascript\" src=\"", file.address);
    page += u"\"></script>\n";
}

CssRules::Looks looksOf(const CssRules& rules, const DataSheet* sheet) {
    CssRules::Looks looks = rules.looks();
    if (sheet) sheet->addTo(looks);
    return looks;
}

}  // namespace

PageSession::PageSession(RVInstance& instance, const PageSettings& settings, const PageFiles& files,
                         Form form)
    : instance_(instance), settings_(settings), files_(files), form_(form) {
    ServedPages& pages = servedPages(instance);
    isFirst_ = pages.session == 0;
    if (isFirst_) {
        pages.pagesBefore = 0;
        pages.session = newPageNumber();
    } else {
        pagesBefore_ = pages.pagesBefore;
        // A session that another control began may already have later pages, if the user has gone back in the
        // browser. Their files use the following numbers.
        const bool isTakenOver = std::exchange(pages.isTakenOver, false);
        pages.pagesBefore = isTakenOver ? newPageNumber() % INT32_MAX : pagesBefore_ + 1;
    }
    number_ = text(pages.session + pages.pagesBefore);
    sessionNumber_ = files.areSessionSpecific() ? text(pages.session) : std::u16string();
    removeOldFiles();
    pages.files.push_back({pages.session + pages.pagesBefore, systemClock().ticks()});
}

void PageSession::removeOldFiles() const {
    std::deque<ServedPages::Files>& left = servedPages(instance_).files;
    for (; !left.empty() && systemClock().ticks() - left.front().since > fileLifetime; left.pop_front()) {
        const std::u16string number = text(left.front().number);
        files_.rowsScript(number).remove();
        files_.data(number).remove();
        if (number == sessionNumber_) continue;  // other pages of the session may still use these files
        for (const PageFile& file :
             {files_.styleSheet(number), files_.secondStyleSheet(number), files_.transform(number)})
            file.remove();
    }
}

void PageSession::chooseStyleSheet(const CssRules& rules, const DataSheet* sheet) {
    const ServedPages& pages = servedPages(instance_);
    const auto isOther = [&] {
        const auto isKnown = [&pages](const auto& look) {
            const auto known = pages.publishedLooks.find(look.first);
            return known != pages.publishedLooks.end() && known->second == look.second;
        };
        return !pages.publishedLooks.empty() && !std::ranges::all_of(looksOf(rules, sheet), isKnown);
    };
    const bool isData = form_ == Form::Data,
               hasSummary = instance_.summary && !instance_.summary->objects().empty();
    const std::int32_t lastPage = settings_.rowCount - settings_.rowsOnPage;
    const bool isLast = settings_.firstRow >= lastPage;
    const bool needsOwnStyles = settings_.rowsOnPage == 0 || !instance_.groups.empty() ||
                                (isLast && hasSummary) || styleDependsOnRow(instance_, isData) || isOther();
    const bool hasReports =
        instance_.holdsReports() && instance_.style != RVPresentationStyle::Composite && !isData;
    isNumbered_ = needsOwnStyles || settings_.rowCount < settings_.rowsOnPage || hasReports ||
                  (settings_.firstRow > lastPage && !isData);
    const auto isMissing = [](const PageFile& file) { return file.isPublished() && !file.exists(); };
    writesStyles_ = isFirst_ || isNumbered_ || pages.publishedLooks.empty() ||
                    isMissing(files_.styleSheet(pages.sharedStyles)) ||
                    (isData && isMissing(files_.transform(pages.sharedTransform)));
}

bool PageSession::needsStyles(const CssRules& rules, const DataSheet& sheet) {
    chooseStyleSheet(rules, &sheet);
    return writesStyles_ || servedPages(instance_).hasOwnStyles;
}

void PageSession::cancel() {
    ServedPages& pages = servedPages(instance_);
    pages.files.pop_back();
    if (isFirst_)
        pages.session = 0;
    else
        pages.pagesBefore = pagesBefore_;
    if (writesStyles_ && !isNumbered_) pages.publishedLooks.clear();
}

Status PageSession::linkStyles(std::u16string& page, const CssRules& rules, const DataSheet* sheet,
                               std::u16string_view id) {
    chooseStyleSheet(rules, sheet);
    ServedPages& pages = servedPages(instance_);
    pages.hasOwnStyles = isNumbered_;
    if (!isNumbered_ && writesStyles_) pages.publishedLooks = looksOf(rules, sheet);
    if (!files_.styleSheet({}).isPublished()) {
        rules.appendTo(page.append(u"<style id=\"").append(id).append(u"\" type=\"text/css\">"));
        page += u"</style>";
        return ok();
    }
    if (writesStyles_) {
        std::u16string wide;
        rules.appendTo(wide);
        const std::string text = toUtf8(wide);
        // Split after a complete rule, at about one third of the length.
        const std::size_t cut = text.size() > longestStyleSheet ? text.find('\n', text.size() / 3) + 1 : 0;
        if (Status written = writeStyles(text, cut); !written) return written;
    }
    const std::u16string& number = isNumbered_ ? number_ : pages.sharedStyles;
    const auto link = [&](const PageFile& target, std::u16string_view name) {
        page.append(u"<link id=\"").append(name).append(u"\" rel=\"Stylesheet\" href=\"");
        appendEscaped(page, isNumbered_ ? target.address : target.dated().address);
        page += u"\" type=\"text/css\" media=\"all\" />";
    };
    link(files_.styleSheet(number), id);
    const PageFile second = files_.secondStyleSheet(number);
    if (second.exists()) link(second, std::u16string(id).append(u"1"));
    return ok();
}

// Publishes the style sheet, in two files if `cut` isn't 0.
Status PageSession::writeStyles(std::string_view text, std::size_t cut) {
    std::u16string& shared = servedPages(instance_).sharedStyles;
    if (!isNumbered_) shared = sessionNumber_;
    const bool isSplit = cut > 0 && cut < text.size();
    if (!isNumbered_ && !isSplit) return files_.share(&PageFiles::styleSheet, shared, text);
    if (!isNumbered_) shared += fromUtf8(std::to_string(std::hash<std::string_view>()(text)));
    const std::u16string& number = isNumbered_ ? number_ : shared;
    const PageFile second = files_.secondStyleSheet(number);
    if (!isSplit) second.remove();
    Status written = files_.styleSheet(number).write(isSplit ? text.substr(0, cut) : text);
    return written && isSplit ? second.write(text.substr(cut)) : written;
}

PageFile PageSession::transform() const {
    return isNumbered_ ? files_.transform(number_)
                       : files_.transform(servedPages(instance_).sharedTransform).dated();
}

Status PageSession::writeTransform(std::string_view text) {
    if (!writesStyles_) return ok();
    if (isNumbered_) return transform().write(text);
    std::u16string& shared = servedPages(instance_).sharedTransform;
    return files_.share(&PageFiles::transform, shared = sessionNumber_, text);
}

// The code is written as UTF-8, because it can contain names from the definition.

Status PageSession::writeControlScript(std::u16string& page, const PageShell& shell,
                                       std::u16string_view code) const {
    std::u16string number = sessionNumber_;
    if (!files_.controlScript(number).isPublished()) return shell.writeScript(page, code), ok();
    if (Status shared = files_.share(&PageFiles::controlScript, number, toUtf8(code)); !shared) return shared;
    appendScriptLink(page, files_.controlScript(number).dated(), {});
    return ok();
}

Status PageSession::writeRowsScript(std::u16string& page, const PageShell& shell, std::u16string_view id,
                                    std::u16string_view code) const {
    const PageFile file = files_.rowsScript(number_);
    if (!file.isPublished()) return shell.writeScript(page, code, id), ok();
    if (Status written = file.write(toUtf8(code)); !written) return written;
    appendScriptLink(page, file, id);
    return ok();
}

}  // namespace rowvane
