#include "html/page/page_properties.h"

#include "core/definition/describe_write.h"
#include "core/definition/report_properties.h"
#include "core/instance.h"
#include "data/report_job.h"
#include "html/page/web_page.h"
#include "saveas/report_page.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

template <std::u16string (*page)(RVInstance&)>
Answer describePage(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const ReportJob job(instance, ReportJob::Message::Kept);
    const std::u16string text = page(instance);
    if (const Status whole = job.status(); !whole) {
        instance.messageText = whole.error().text;
        return Answer::Failed;
    }
    answerDocument(context, text);
    return Answer::Done;
}

std::u16string foDocument(RVInstance& instance) {
    return rvXslFo(instance);
}

constexpr AttributeHooks htmlTable = {.describe = describePage<rvHtmlTable>},
                         htmlPage = {.describe = describePage<rvHtmlPage>},
                         xslFo = {.describe = describePage<foDocument>};

constexpr Attribute rows[] = {
    readOnlyProperty(u"data.html", &htmlPage),
    readOnlyProperty(u"data.htmltable", &htmlTable),
    readOnlyProperty(u"data.xslfo", &xslFo),
};

}  // namespace

const AttributeTable& pageProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
