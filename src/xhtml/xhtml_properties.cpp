/*
 * Two read-only properties run a page generator and answer with its text. Both go through
 * describePage, which differs between them just in the page function that it calls. A failed page
 * leaves its error in messageText, and a setting can also show the problems in a message.
 */
#include "xhtml/xhtml_properties.h"

#include "core/instance.h"
#include "data/transaction.h"
#include "platform/settings.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "xhtml/page_files.h"
#include "xhtml/page_template.h"
#include "xhtml/xhtml_page.h"

namespace rowvane {

namespace {

// Returns the problems that prevent a page from being created as the settings specify.
std::u16string problemsOf(RVInstance& instance, bool isDataPage) {
    // The problem of the template comes first; a line break separates it from the parts that
    // follow.
    std::u16string problems = RVXHTMLTemplateParser::problem(instance);
    for (std::u16string_view part : PageFiles(instance).incomplete(isDataPage)) {
        if (!problems.empty()) problems += u'\n';
        problems += rvMessageFormat(text_id::PublishPathMissing, {part}).value_or(u"");
    }
    return problems;
}

template <Result<std::u16string> (*page)(RVInstance&)>
Answer describePage(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const Result<std::u16string> text = page(instance);
    if (text)
        answerDocument(context, *text);
    else
        instance.messageText = text.error().text;
    // With this flag, a page that was created can still bring up a message about its template or
    // publish paths, while a failed page shows its error. The answer is the same either way.
    if (settings().flag(u"VodoDuvod Behavior", u"XMLWebErrors", false)) {
        const std::u16string problems = text ? problemsOf(instance, page == rvXmlWebPage) : text.error().text;
        if (!problems.empty())
            showMessageWithCaption(instance, problems, stringOrNotice(text_id::XmlWebError));
    }
    return text ? Answer::Done : Answer::Failed;
}

constexpr AttributeHooks xhtml = {.describe = describePage<rvXhtmlPage>},
                         xmlWeb = {.describe = describePage<rvXmlWebPage>};

constexpr Attribute rows[] = {readOnlyProperty(u"data.xhtml", &xhtml),
                              readOnlyProperty(u"data.xmlweb", &xmlWeb)};

}  // namespace

const AttributeTable& xhtmlProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
