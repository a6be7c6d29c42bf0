#include "objects/graph_gob.h"

#include <deque>

#include "core/definition/syntax_read.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// The rows of a table under longer names: "title.dispattr.font.face" for "font.face". Kept for ever, as
// tables are.
std::span<const Attribute> prefixed(std::u16string_view prefix, std::span<const Attribute* const> rows) {
    static std::deque<std::u16string> names;
    static std::deque<std::vector<Attribute>> tables;
    std::vector<Attribute>& copies = tables.emplace_back();
    for (const Attribute* row : rows) {
        names.push_back(std::u16string(prefix) + row->name);
        copies.push_back(*row);
        copies.back().name = names.back().c_str();
    }
    return copies;
}
std::span<const Attribute> prefixed(std::u16string_view prefix, std::span<const Attribute> rows) {
    std::vector<const Attribute*> pointers;
    for (const Attribute& row : rows) pointers.push_back(&row);
    return prefixed(prefix, pointers);
}

constexpr Attribute firstTextRows[] = {
    lookRow(u"alignment", at<&RVGraphDisp::alignment>()),
    lookRow(u"autosize", at<&RVGraphDisp::autosize>()),
    lookRow(u"backcolor", at<&RVGraphDisp::backColor>()),
};
constexpr Attribute lastTextRows[] = {
    lookRow(u"format", at<&RVGraphDisp::format>(), RootKind::Text),
    lookRow(u"textcolor", at<&RVGraphDisp::textColor>()),
    lookRow(u"displayexpression", at<&RVGraphDisp::displayExpression>(), RootKind::Text),
};

AttributeTable textTable(std::u16string_view prefix) {
    std::vector<const Attribute*> font;
    for (const AttributeTable::Entry& entry : fontAttributes().entries()) font.push_back(entry.attribute);
    const AttributeTable fontTable{prefixed(prefix, font)};
    return {prefixed(prefix, firstTextRows),
            AttributeTable::Part{fontTable, memberPart<&RVGraphDisp::font>()},
            prefixed(prefix, lastTextRows)};
}

constexpr Attribute axisRows[] = {
    lookRow(u"autoscale", at<&RVGraphAxisAttributes::autoscale>()),
    lookRow(u"displayeverynlabels", at<&RVGraphAxisAttributes::displayEveryNLabels>()),
    lookRow(u"droplines", at<&RVGraphAxisAttributes::dropLines>()),
    lookRow(u"frame", at<&RVGraphAxisAttributes::frame>()),
    lookRow(u"label", at<&RVGraphAxisAttributes::label>(), RootKind::Text),
    lookRow(u"majordivisions", at<&RVGraphAxisAttributes::majorDivisions>()),
    lookRow(u"majorgridline", at<&RVGraphAxisAttributes::majorGridLine>()),
    lookRow(u"majortic", at<&RVGraphAxisAttributes::majorTic>()),
    lookRow(u"maximumvalue", at<&RVGraphAxisAttributes::maximumValue>(), RootKind::Number),
    lookRow(u"minimumvalue", at<&RVGraphAxisAttributes::minimumValue>(), RootKind::Number),
    lookRow(u"maxvaldatetime", at<&RVGraphAxisAttributes::maxValDateTime>(), RootKind::DateTime),
    lookRow(u"minvaldatetime", at<&RVGraphAxisAttributes::minValDateTime>(), RootKind::DateTime),
    lookRow(u"minordivisions", at<&RVGraphAxisAttributes::minorDivisions>()),
    lookRow(u"minorgridline", at<&RVGraphAxisAttributes::minorGridLine>()),
    lookRow(u"minortic", at<&RVGraphAxisAttributes::minorTic>()),
    lookRow(u"originline", at<&RVGraphAxisAttributes::originLine>()),
    lookRow(u"primaryline", at<&RVGraphAxisAttributes::primaryLine>()),
    lookRow(u"roundto", at<&RVGraphAxisAttributes::roundTo>(), RootKind::Number),
    lookRow(u"roundtounit", at<&RVGraphAxisAttributes::roundToUnit>()),
    lookRow(u"scaletype", at<&RVGraphAxisAttributes::scaleType>()),
    lookRow(u"scalevalue", at<&RVGraphAxisAttributes::scaleValue>()),
    lookRow(u"secondaryline", at<&RVGraphAxisAttributes::secondaryLine>()),
    lookRow(u"shadebackedge", at<&RVGraphAxisAttributes::shadeBackEdge>()),
};

AttributeTable axisTable(const std::u16string& prefix) {
    const AttributeTable text = textTable(prefix + u"dispattr."),
                         label = textTable(prefix + u"labeldispattr.");
    return {prefixed(prefix, axisRows),
            AttributeTable::Part{text, memberPart<&RVGraphAxisAttributes::text>()},
            AttributeTable::Part{label, memberPart<&RVGraphAxisAttributes::labelText>()}};
}

constexpr Attribute typeRows[] = {
    {.name = u"sizetodisplay",
     .field = at<RVGraphGob, &RVGob::sizeToDisplay>(),
     .form = Form::ZeroOne,
     .effects = Effect::Repaint},
    lookRow(u"graphtype", at<&RVGraphGob::graphType>()),
    lookRow(u"title", at<&RVGraphGob::title>(), RootKind::Text),
};
constexpr Attribute lookRows[] = {
    lookRow(u"backcolor", at<&RVGraphGob::backColor>()), borderRow(at<RVGraphGob, &RVGob::border>()),
    lookRow(u"color", at<&RVGraphGob::color>()),         lookRow(u"depth", at<&RVGraphGob::depth>()),
    lookRow(u"elevation", at<&RVGraphGob::elevation>()), lookRow(u"legend", at<&RVGraphGob::legend>()),
};
constexpr Attribute dataRows[] = {
    lookRow(u"overlappercent", at<&RVGraphGob::overlapPercent>()),
    lookRow(u"perspective", at<&RVGraphGob::perspective>()),
    lookRow(u"rotation", at<&RVGraphGob::rotation>()),
    lookRow(u"shadecolor", at<&RVGraphGob::shadeColor>()),
    lookRow(u"spacing", at<&RVGraphGob::spacing>()),
    lookRow(u"plotnulldata", at<&RVGraphGob::plotNullData>(), RootKind::Number),
    lookRow(u"series", at<&RVGraphGob::series>(), RootKind::List),
    lookRow(u"series.sort", at<&RVGraphGob::seriesSort>()),
    lookRow(u"category", at<&RVGraphGob::category>(), RootKind::List),
    lookRow(u"category.sort", at<&RVGraphGob::categorySort>()),
    lookRow(u"values", at<&RVGraphGob::values>(), RootKind::List),
};
constexpr Attribute rangeRows[] = {
    {.name = u"range",
     .field = at<&RVGraphGob::range>(),
     .form = Form::Integer,
     .least = INT16_MIN,
     .most = INT16_MAX,
     .written = Written::Always,
     .effects = Effect::Repaint | Effect::Dependencies},
};

AttributeTable graphTable() {
    const AttributeTable title = textTable(u"title.dispattr."), pie = textTable(u"pie.dispattr.");
    const AttributeTable legend = textTable(u"legend.dispattr.");
    const AttributeTable series = axisTable(u"series."), category = axisTable(u"category.");
    const AttributeTable values = axisTable(u"values.");
    return {
        AttributeTable::Part{fixedGobAttributes(), basePart<RVGraphGob, RVGob>()},
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVGraphGob, &RVGob::place>()},
        std::span(typeRows),
        AttributeTable::Part{title, memberPart<&RVGraphGob::titleText>()},
        AttributeTable::Part{pie, memberPart<&RVGraphGob::pieText>()},
        std::span(lookRows),
        AttributeTable::Part{legend, memberPart<&RVGraphGob::legendText>()},
        std::span(dataRows),
        AttributeTable::Part{series, memberPart<&RVGraphGob::seriesAxis>()},
        AttributeTable::Part{category, memberPart<&RVGraphGob::categoryAxis>()},
        AttributeTable::Part{values, memberPart<&RVGraphGob::valueAxis>()},
        std::span(rangeRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVGraphGob, &RVGob::accessible>()},
    };
}

}  // namespace

const AttributeTable& RVGraphGob::attributes() const {
    static const AttributeTable table = graphTable();
    return table;
}

Answer RVGraphGob::modify(RVSyntaxContext& context, std::u16string_view property) {
    made.reset();
    return RVGob::modify(context, property);
}

RVGraphGob* fillingGraph(const RVInstance& instance) {
    for (const RVBand* band : instance.bands())
        for (const auto& object : band->objects())
            if (object->sizeToDisplay && object->kind() == RVGobKind::Graph)
                return static_cast<RVGraphGob*>(object.get());
    return nullptr;
}

}  // namespace rowvane
