/*
 * Assembles the large attribute table of graphs from a few sets of rows that are repeated under
 * different prefixes. A text style has one set, an axis has its own rows plus two text styles, and
 * the graph joins three texts and three axes with rows of its own. The prefixed copies stay in
 * static storage, because the finished table refers to them. At run time, modifying a property
 * discards the graph that was last made.
 */
#include "objects/graph_gob.h"

#include <deque>

#include "core/definition/syntax_read.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Returns copies of attributes with a prefix before their names: "title.dispattr.font.face" for "font.face".
// They are never freed, because attribute tables refer to them.
std::span<const Attribute> prefixed(std::u16string_view prefix, std::span<const Attribute* const> rows) {
    // Deques are needed because adding at the end leaves the existing elements in place. In a
    // growing vector the strings would move, and short ones keep their characters inside the
    // string object, so the pointers from c_str() in earlier copies would become invalid.
    static std::deque<std::u16string> names;
    static std::deque<std::vector<Attribute>> tables;
    std::vector<Attribute>& copies = tables.emplace_back();
    for (const Attribute* row : rows) {
        names.push_back(std::u16string(prefix) + row->name);
        // The copy keeps the field, form, effects and hooks; only the name differs. The field
        // therefore still refers to the original holder type, and the caller has to supply the way
        // to that holder with memberPart.
        copies.push_back(*row);
        copies.back().name = names.back().c_str();
    }
    // The span is taken after the last push_back, since growth would move the copies. This vector
    // isn't changed again afterwards.
    return copies;
}
std::span<const Attribute> prefixed(std::u16string_view prefix, std::span<const Attribute> rows) {
    // The pointers can be temporary, because the other overload copies the attributes they point
    // to.
    std::vector<const Attribute*> pointers;
    for (const Attribute& row : rows) pointers.push_back(&row);
    return prefixed(prefix, pointers);
}

// The rows of a text style are split in two so that the font rows can stand between them.
constexpr Attribute firstTextRows[] = {
    appearanceRow(u"alignment", at<&RVGraphDisp::alignment>()),
    appearanceRow(u"autosize", at<&RVGraphDisp::autosize>()),
    appearanceRow(u"backcolor", at<&RVGraphDisp::backColor>()),
};
constexpr Attribute lastTextRows[] = {
    appearanceRow(u"format", at<&RVGraphDisp::format>(), RootKind::Text),
    appearanceRow(u"textcolor", at<&RVGraphDisp::textColor>()),
    appearanceRow(u"displayexpression", at<&RVGraphDisp::displayExpression>(), RootKind::Text),
};

AttributeTable textTable(std::u16string_view prefix) {
    std::vector<const Attribute*> font;
    // The font attributes come as a finished table instead of an array, so their pointers are
    // collected from its entries.
    for (const AttributeTable::Entry& entry : fontAttributes().entries()) font.push_back(entry.attribute);
    const AttributeTable fontTable{prefixed(prefix, font)};
    // The rows before and after the font address RVGraphDisp itself. Those of the font address an
    // RVFont, so they must go through the `font` member.
    return {prefixed(prefix, firstTextRows),
            AttributeTable::Part{fontTable, memberPart<&RVGraphDisp::font>()},
            prefixed(prefix, lastTextRows)};
}

// These names get the axis as a prefix: "label" becomes "series.label", "category.label" and
// "values.label". The limits exist twice, as numbers and as DateTime, in separate members.
constexpr Attribute axisRows[] = {
    appearanceRow(u"autoscale", at<&RVGraphAxisAttributes::autoscale>()),
    appearanceRow(u"displayeverynlabels", at<&RVGraphAxisAttributes::displayEveryNLabels>()),
    appearanceRow(u"droplines", at<&RVGraphAxisAttributes::dropLines>()),
    appearanceRow(u"frame", at<&RVGraphAxisAttributes::frame>()),
    appearanceRow(u"label", at<&RVGraphAxisAttributes::label>(), RootKind::Text),
    appearanceRow(u"majordivisions", at<&RVGraphAxisAttributes::majorDivisions>()),
    appearanceRow(u"majorgridline", at<&RVGraphAxisAttributes::majorGridLine>()),
    appearanceRow(u"majortic", at<&RVGraphAxisAttributes::majorTic>()),
    appearanceRow(u"maximumvalue", at<&RVGraphAxisAttributes::maximumValue>(), RootKind::Number),
    appearanceRow(u"minimumvalue", at<&RVGraphAxisAttributes::minimumValue>(), RootKind::Number),
    appearanceRow(u"maxvaldatetime", at<&RVGraphAxisAttributes::maxValDateTime>(), RootKind::DateTime),
    appearanceRow(u"minvaldatetime", at<&RVGraphAxisAttributes::minValDateTime>(), RootKind::DateTime),
    appearanceRow(u"minordivisions", at<&RVGraphAxisAttributes::minorDivisions>()),
    appearanceRow(u"minorgridline", at<&RVGraphAxisAttributes::minorGridLine>()),
    appearanceRow(u"minortic", at<&RVGraphAxisAttributes::minorTic>()),
    appearanceRow(u"originline", at<&RVGraphAxisAttributes::originLine>()),
    appearanceRow(u"primaryline", at<&RVGraphAxisAttributes::primaryLine>()),
    appearanceRow(u"roundto", at<&RVGraphAxisAttributes::roundTo>(), RootKind::Number),
    appearanceRow(u"roundtounit", at<&RVGraphAxisAttributes::roundToUnit>()),
    appearanceRow(u"scaletype", at<&RVGraphAxisAttributes::scaleType>()),
    appearanceRow(u"scalevalue", at<&RVGraphAxisAttributes::scaleValue>()),
    appearanceRow(u"secondaryline", at<&RVGraphAxisAttributes::secondaryLine>()),
    appearanceRow(u"shadebackedge", at<&RVGraphAxisAttributes::shadeBackEdge>()),
};

AttributeTable axisTable(const std::u16string& prefix) {
    // Each axis has two text styles of the same type, so the second part of the prefix tells them
    // apart. With "series.", the row "textcolor" becomes "series.dispattr.textcolor" and
    // "series.labeldispattr.textcolor".
    const AttributeTable text = textTable(prefix + u"dispattr."),
                         label = textTable(prefix + u"labeldispattr.");
    return {prefixed(prefix, axisRows),
            AttributeTable::Part{text, memberPart<&RVGraphAxisAttributes::text>()},
            AttributeTable::Part{label, memberPart<&RVGraphAxisAttributes::labelText>()}};
}

// `sizetodisplay` is stored in the base class. It is the flag by which fillingGraph recognizes its
// graph.
constexpr Attribute typeRows[] = {
    {.name = u"sizetodisplay",
     .field = at<RVGraphGob, &RVGob::sizeToDisplay>(),
     .form = Form::ZeroOne,
     .effects = Effect::Repaint},
    appearanceRow(u"graphtype", at<&RVGraphGob::graphType>()),
    appearanceRow(u"title", at<&RVGraphGob::title>(), RootKind::Text),
};
constexpr Attribute appearanceRows[] = {
    appearanceRow(u"backcolor", at<&RVGraphGob::backColor>()),
    borderRow(at<RVGraphGob, &RVGob::border>()),
    appearanceRow(u"color", at<&RVGraphGob::color>()),
    appearanceRow(u"depth", at<&RVGraphGob::depth>()),
    appearanceRow(u"elevation", at<&RVGraphGob::elevation>()),
    appearanceRow(u"legend", at<&RVGraphGob::legend>()),
};
// `series.sort` and `category.sort` look like rows of an axis but are members of the graph itself.
// They therefore belong here and not in axisRows, which would also create a "values.sort".
constexpr Attribute dataRows[] = {
    appearanceRow(u"overlappercent", at<&RVGraphGob::overlapPercent>()),
    appearanceRow(u"perspective", at<&RVGraphGob::perspective>()),
    appearanceRow(u"rotation", at<&RVGraphGob::rotation>()),
    appearanceRow(u"shadecolor", at<&RVGraphGob::shadeColor>()),
    appearanceRow(u"spacing", at<&RVGraphGob::spacing>()),
    appearanceRow(u"plotnulldata", at<&RVGraphGob::plotNullData>(), RootKind::Number),
    appearanceRow(u"series", at<&RVGraphGob::series>(), RootKind::List),
    appearanceRow(u"series.sort", at<&RVGraphGob::seriesSort>()),
    appearanceRow(u"category", at<&RVGraphGob::category>(), RootKind::List),
    appearanceRow(u"category.sort", at<&RVGraphGob::categorySort>()),
    appearanceRow(u"values", at<&RVGraphGob::values>(), RootKind::List),
};
// The field has 32 bits, but the values are limited to those of 16 bits, -32768 to 32767. The
// range is always written, even if it is 0.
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
    // textTable runs nine times in all: for these three texts and twice for each of the three
    // axes.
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
        std::span(appearanceRows),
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
    // Must stay static: each call of graphTable would add another full set of copies to the
    // storage in `prefixed`, which is never emptied.
    static const AttributeTable table = graphTable();
    return table;
}

Answer RVGraphGob::modify(RVSyntaxContext& context, std::u16string_view property) {
    // Happens before the change and regardless of its result, so the graph has to be made again
    // even if the property is refused.
    made.reset();
    return RVGob::modify(context, property);
}

RVGraphGob* fillingGraph(const RVInstance& instance) {
    // The first match in the order of the bands wins. Other kinds of objects with sizeToDisplay
    // are passed over, and the band keeps ownership of the result.
    for (const RVBand* band : instance.bands())
        for (const auto& object : band->objects())
            if (object->sizeToDisplay && object->kind() == RVGobKind::Graph)
                return static_cast<RVGraphGob*>(object.get());
    return nullptr;
}

}  // namespace rowvane
