#include "html/page/page_shell.h"

#include <utility>

#include "core/definition/resource_name.h"
#include "core/expression.h"
#include "core/instance.h"
#include "data/editing/drop_down_report.h"
#include "html/markup.h"
#include "html/markup_filter.h"
#include "html/page/page_work.h"
#include "html/page/row_context.h"
#include "html/script/script_library.h"
#include "objects/column_gob.h"
#include "platform/text/text.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

constexpr std::u16string_view noSelfLink = u"****** ERROR NO SELF LINK SPECIFIED! ******";

}  // namespace

PageShell::PageShell(PageWork& work, HtmlWriter::Reader reader)
    : work_(work), reader_(reader), context_(pageContext(work.instance, work.settings)) {
    RVInstance& instance = work.instance;
    const RVHtmlLink& link = work.settings.gen.selfLink;
    address_ = pageAddress(rvExprTextPieces(instance, link.link), AddressOf::Link);
    if (address_.empty()) address_ = noSelfLink;
    const bool encodes = rvSettingIsOn(instance, work.settings.gen.encodeSelfLinkArgs, true);
    for (const RVHtmlLink::Argument& argument : link.arguments) {
        const std::u16string value =
            argument.value ? rvExprEvalText(instance, *argument.value, instance.evaluation.row) : u"";
        // Otherwise, the definition already contains the value as markup, such as "a &amp; b".
        arguments_.emplace_back(argument.name, encodes ? value : withoutReferences(value));
    }
    if (!work.settings.hasScript) prepareActionLinks();
}

// Prepares the addresses of buttons on a page without a script. Such buttons are links. Their address
// contains the name of the action and the context of the page.
void PageShell::prepareActionLinks() {
    std::u16string& address = work_.actionAddress = address_;
    char16_t separator = address.find(u'?') == address.npos ? u'?' : u'&';
    auto argument = [&](std::u16string_view name) {
        address += std::exchange(separator, u'&');
        appendUrlEncoded(address, name);
        address += u'=';
    };
    for (const auto& [name, value] : arguments_) {
        argument(name);
        appendUrlEncoded(address, value);
    }
    argument(work_.names.ofControl(u"action"));
    work_.actionContext.append(u"&").append(work_.names.ofControl(u"context")).append(u"=");
    appendUrlEncoded(work_.actionContext, context_);
}

void PageShell::writeSubmitForm(std::u16string& page) const {
    HtmlWriter out(page, reader_);
    out.open(u"form");
    out.attribute(u"name", work_.names.ofControl(u"submitForm"));
    out.attribute(u"method", u"post");
    out.attribute(u"action", address_);
    auto hidden = [&out](std::u16string_view name, std::u16string_view value) {
        out.open(u"input");
        out.attribute(u"type", u"hidden");
        out.attribute(u"name", name);
        out.attribute(u"value", value);
        out.close();
    };
    for (const auto& [name, value] : arguments_) hidden(name, value);
    hidden(work_.names.ofControl(u"action"), u"none");
    hidden(work_.names.ofControl(u"context"), u"");
    out.close();
    page += u'\n';
}

// Pages that can be read as HTML or as XML contain scripts as CDATA sections. For HTML parsers, the markers
// of these sections are comments.
void PageShell::openScript(std::u16string& page, std::u16string_view id) const {
    page += u"<script";
    if (!id.empty()) page.append(u" id=\"").append(id).append(u"\"");
    page += reader_ == HtmlWriter::Reader::OfXml ? u">/*<![CDATA[*/\n" : u">\n";
}

void PageShell::closeScript(std::u16string& page) const {
    page += reader_ == HtmlWriter::Reader::OfXml ? u"//]]></script>\n" : u"</script>\n";
}

void PageShell::writeScript(std::u16string& page, std::u16string_view code, std::u16string_view id) const {
    openScript(page, id);
    // Insert a blank into each "]]>", which would end the section. This doesn't change the code, and string
    // literals contain no ">".
    constexpr std::u16string_view end = u"]]>";
    if (reader_ == HtmlWriter::Reader::OfXml)
        for (std::size_t at; (at = code.find(end)) != code.npos; code.remove_prefix(at + 2))
            page.append(code.substr(0, at + 2)).append(u" ");
    page += code;
    closeScript(page);
}

// Writes the address of each script if the definition specifies one, and its text otherwise.
void PageShell::writeLibrary(std::u16string& page) const {
    const RVHTMLGen& gen = work_.settings.gen;
    const std::pair<const RVAttribute&, ScriptPart> parts[] = {{gen.commonJSFile, ScriptPart::Common},
                                                               {gen.dateJSFile, ScriptPart::Date},
                                                               {gen.numberJSFile, ScriptPart::Number},
                                                               {gen.stringJSFile, ScriptPart::String}};
    for (const auto& [file, part] : parts)
        if (!writeScriptFile(page, file)) writeScript(page, fromUtf8(scriptText(part)));
    writeScriptFile(page, gen.userJSFile);
}
bool PageShell::writeScriptFile(std::u16string& page, const RVAttribute& file) const {
    const std::u16string address =
        fileAddress(work_.instance, work_.settings.gen,
                    pageAddress(rvExprTextPieces(work_.instance, file), AddressOf::Code));
    if (address.empty()) return false;
    appendEscaped(page += u"<script src=\"", address);
    page += u"\"></script>\n";
    return true;
}

std::u16string PageShell::openingElements(const WriteList& writeList) const {
    std::u16string text;
    HtmlWriter out(text, reader_);
    writeRowIndicator(out);
    if (work_.settings.hasFields) writeLists(out, writeList);
    return text;
}

void PageShell::writeRowIndicator(HtmlWriter& out) const {
    const RowIndicator& indicator = work_.settings.gen.rowIndicator;
    if (!indicator.isShown()) return;
    const std::u16string name = work_.names.ofControl(u"rowfocusindicator");
    constexpr std::u16string_view hidden =
        u"position:absolute;visibility:hidden;pointer-events:none;z-index:1";
    if (!indicator.isFrame) {
        const std::u16string address = fileAddress(work_.instance, work_.settings.gen,
                                                   resolveResourceName(work_.instance, indicator.picture));
        if (address.empty()) return;
        out.open(u"img");
        out.attribute(u"src", address);
        out.attribute(u"alt", u"Focus");
        out.attribute(u"id", name);
        out.attribute(u"style", hidden);
        return out.close();
    }
    for (std::u16string_view edge : {u"left", u"top", u"right", u"bottom"}) {
        out.open(u"div");
        out.attribute(u"id", name + u"_" + std::u16string(edge));
        out.attribute(u"style",
                      std::u16string(hidden).append(u";border-").append(edge).append(u":1px dotted"));
        out.close();
    }
}

void PageShell::writeLists(HtmlWriter& out, const WriteList& writeList) const {
    bool hasCalendar = false;
    for (const auto& object : work_.instance.detail->objects()) {
        if (object->kind() != RVGobKind::Column) continue;
        const auto& column = static_cast<const RVColumnGob&>(*object);
        hasCalendar =
            hasCalendar || (column.editStyle == RVEditStyleKind::EditMask && column.editMask.calendar);
        if (!work_.fields.opensReport(column) || work_.fields.choices(column).empty()) continue;
        const std::u16string name = work_.names.ofControl(work_.names.of(column));
        RVInstance* report = DropDownReport::of(column).report(work_.instance, column);
        if (!report) continue;
        out.open(u"div");
        out.attribute(u"id", name + u"_ddrv");
        out.attribute(u"hidden", u"");
        out.attribute(u"style",
                      u"position:absolute;z-index:32767;border:1px solid;background:#fff;overflow:" +
                          std::u16string(column.dropDownReport.hScrollBar ? u"auto" : u"hidden auto"));
        out.markup(writeList(*report, name));
        out.close();
    }
    if (hasCalendar) {
        out.open(u"div");
        out.attribute(u"id", work_.names.ofControl(u"calFrame"));
        out.attribute(u"hidden", u"");
        out.close();
    }
}

}  // namespace rowvane
