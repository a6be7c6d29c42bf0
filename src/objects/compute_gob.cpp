#include "objects/compute_gob.h"

#include "core/describe_write.h"
#include "core/instance.h"

namespace rowvane {

namespace {

constexpr int lastNumber = 32000;

constexpr Effect computed = Effect::Repaint | Effect::Dependencies | Effect::Groups;

constexpr Attribute lookRows[] = {
    lookRow(u"color", at<&RVComputeGob::color>()),
};
constexpr Attribute valueRows[] = {
    lookRow(u"format", at<&RVComputeGob::format>(), RootKind::Format),
    {.name = u"expression",
     .field = at<&RVComputeGob::expression>(),
     .kind = RootKind::Any,
     .effects = computed},
    lookRow(u"alignment", at<&RVComputeGob::alignment>()),
    borderRow(at<RVComputeGob, &RVGob::border>()),
    {.name = u"accent",
     .field = at<RVComputeGob, &RVGob::border>(),
     .written = Written::Never,
     .effects = Effect::Repaint,
     .listed = false},
    {.name = u"width.autosize", .field = at<RVComputeGob, &RVGob::widthAutosize>(), .form = Form::YesNo},
};
constexpr Attribute lastRows[] = {
    {.name = u"crosstab.repeat",
     .field = at<&RVComputeGob::crosstabRepeat>(),
     .form = Form::YesNo,
     .written = Written::Always,
     .inModify = false,
     .listed = false},
    {.name = u"lineremove", .field = at<&RVComputeGob::lineRemove>(), .form = Form::YesNo},
    {.name = u"multiline", .field = at<&RVComputeGob::multiLine>(), .form = Form::YesNo},
};

std::u16string_view typeWord(RootKind kind) {
    switch (kind) {
        case RootKind::Decimal:
            return u"decimal";
        case RootKind::Boolean:
        case RootKind::Text:
        case RootKind::Format:
        case RootKind::Bitmap:
        case RootKind::Pointer:
            return u"char";
        case RootKind::Number:
        case RootKind::Measure:
            return u"number";
        case RootKind::Date:
            return u"date";
        case RootKind::Time:
            return u"time";
        case RootKind::DateTime:
            return u"datetime";
        default:
            return u"?";
    }
}

}  // namespace

const AttributeTable& RVComputeGob::attributes() const {
    static const AttributeTable table{
        AttributeTable::Part{gobAttributes(), basePart<RVComputeGob, RVGob>()},
        AttributeTable::Part{fontAttributes(), memberPart<&RVComputeGob::font>()},
        AttributeTable::Part{backgroundAttributes(), memberPart<&RVComputeGob::background>()},
        std::span(lookRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVComputeGob, &RVGob::place>()},
        std::span(valueRows),
        AttributeTable::Part{htmlLinkAttributes(), memberPart<&RVComputeGob::htmlLink>()},
        AttributeTable::Part{htmlValueAttributes(), memberPart<&RVComputeGob::htmlValue>()},
        std::span(lastRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVComputeGob, &RVGob::accessible>()},
    };
    return table;
}

bool RVComputeGob::complete(RVSyntaxContext& context) {
    bool placed = place.x && place.y && place.height && place.width;
    if (!expression || (!placed && context.instance.style != RVPresentationStyle::RichText)) return false;
    if (!format) format = rvGobDefaultFormat(valueType());
    takeNumber(context.instance);
    return true;
}

void RVComputeGob::takeNumber(RVInstance& instance) {
    if (instance.computedFieldCounter < lastNumber) number = ++instance.computedFieldCounter;
}

Answer RVComputeGob::describe(RVDescribeContext& context, std::u16string_view property) {
    if (property != u"coltype") return RVGob::describe(context, property);
    answerText(context, typeWord(expression->kind));
    return Answer::Done;
}

RVColumnType RVComputeGob::valueType() const {
    switch (expression->kind) {
        case RootKind::Number:
            return RVColumnType::Number;
        case RootKind::Date:
            return RVColumnType::Date;
        case RootKind::Time:
            return RVColumnType::Time;
        case RootKind::DateTime:
            return RVColumnType::DateTime;
        case RootKind::Decimal:
            return RVColumnType::Decimal;
        default:
            return RVColumnType::Char;
    }
}

}  // namespace rowvane
