#include "control/scroll_properties.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/report_attributes.h"
#include "core/definition/report_properties.h"
#include "core/definition/statement.h"
#include "core/rich_text.h"
#include "crosstab/crosstab_properties.h"
#include "data/row_properties.h"
#include "html/page/page_properties.h"
#include "objects/tree_settings.h"
#include "paint/view_properties.h"
#include "xhtml/xhtml_properties.h"
#include "xml/xml_properties.h"

// The list of all properties of a report. Each folder implements its own.

namespace rowvane {

namespace {

// Returns the names of all properties. The properties of parts of the report have the names of these parts as
// prefixes.
std::u16string allAttributes(RVInstance& instance) {
    std::u16string names = reportProperties().listedNames();
    auto add = [&](std::u16string_view prefix, RVObject& object) {
        RVDescribeContext part(instance);
        object.describe(part, u"attributes");
        names.append(u"\t").append(prefix).append(u".");
        for (char16_t unit : part.output) {
            names += unit;
            if (unit == u'\t') names.append(prefix).append(u".");
        }
    };
    for (const char16_t* prefix : {u"detail", u"footer", u"header", u"summary", u"table"})
        add(prefix, *reportPart(instance, prefix));
    for (const Statement& statement : statements())
        if (statement.defaults) add(statement.keyword, *reportPart(instance, statement.keyword));
    RVTree tree;  // its properties exist in every report
    add(u"tree", tree);
    return names;
}

Answer describeAttributes(RVDescribeContext& context, void* holder, const Attribute&) {
    answerText(context, allAttributes(*static_cast<RVInstance*>(holder)));
    return Answer::Done;
}
constexpr AttributeHooks attributesHooks = {.describe = describeAttributes};
constexpr Attribute ownRows[] = {readOnlyProperty(u"attributes", &attributesHooks)};

void* richTextHolder(void* instance) {
    return richTextOf(*static_cast<RVInstance*>(instance)).self();
}

}  // namespace

const AttributeTable& reportProperties() {
    static const AttributeTable table = [] {
        const auto ofReport = [](const AttributeTable& properties) {
            return AttributeTable::Part{properties, basePart<RVInstance, RVInstance>()};
        };
        return AttributeTable{ofReport(reportAttributes()),
                              AttributeTable::Part{RVRichTextSettings().attributes(), richTextHolder},
                              ofReport(crosstabProperties()),
                              ofReport(reportOwnProperties()),
                              ofReport(rowProperties()),
                              ofReport(viewProperties()),
                              ofReport(scrollProperties()),
                              ofReport(xmlProperties()),
                              ofReport(pageProperties()),
                              ofReport(xhtmlProperties()),
                              std::span(ownRows)};
    }();
    return table;
}

}  // namespace rowvane
