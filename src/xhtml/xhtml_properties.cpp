#include "xhtml/xhtml_properties.h"

#include "core/instance.h"
#include "xhtml/xhtml_page.h"

namespace rowvane {

namespace {

template <Result<std::u16string> (*page)(RVInstance&)>
Answer describePage(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const Result<std::u16string> text = page(instance);
    if (!text) {
        instance.messageText = text.error().text;
        return Answer::Failed;
    }
    answerDocument(context, *text);
    return Answer::Done;
}

constexpr AttributeWays xhtml = {.describe = describePage<rvXhtmlPage>},
                        xmlWeb = {.describe = describePage<rvXmlWebPage>};

constexpr Attribute rows[] = {toldProperty(u"data.xhtml", &xhtml), toldProperty(u"data.xmlweb", &xmlWeb)};

}  // namespace

const AttributeTable& xhtmlProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
