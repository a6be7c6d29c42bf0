#include "html/page_properties.h"

#include "core/describe_write.h"
#include "core/instance.h"
#include "core/report_properties.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

Answer describeHtmlTable(RVDescribeContext& context, void* holder, const Attribute&) {
    answerDocument(context, rvHtmlTable(*static_cast<RVInstance*>(holder)));
    return Answer::Done;
}

constexpr AttributeWays htmlTable = {.describe = describeHtmlTable};

constexpr Attribute rows[] = {
    toldProperty(u"data.html"),
    toldProperty(u"data.htmltable", &htmlTable),
    toldProperty(u"data.xhtml"),
    toldProperty(u"data.xmlweb"),
};

}  // namespace

const AttributeTable& pageProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
