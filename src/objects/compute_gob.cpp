/*
 * Describes, completes, formats and measures computed fields. The kind of the expression decides
 * the value type, and this type decides the default format and how a value is turned into text.
 * The functions that measure a field format its value with rvComputeFormatText first, so they
 * depend on the evaluation row of the instance. Because completion derives the format from the
 * expression, the expression must be set before it.
 */
#include "objects/compute_gob.h"

#include <algorithm>

#include "core/attributes/value_text.h"
#include "core/definition/describe_write.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/compile.h"
#include "expr/evaluate.h"
#include "expr/page_layout.h"
#include "objects/paint_context.h"
#include "platform/draw/text_layout.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int lastNumber = 32000;

// Agrees with valueTypeOf for the kinds listed here: Boolean or Bitmap is "char" and Measure is
// "number". Other kinds give "?", whereas valueTypeOf treats them as Char.
std::u16string_view typeName(RootKind kind) {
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

constexpr AttributeHooks typeHooks = {
    .describe = [](RVDescribeContext& context, void* object, const Attribute&) {
        answerText(context, typeName(static_cast<RVComputeGob*>(object)->expression->kind));
        return Answer::Done;
    }};

constexpr Effect computed = Effect::Repaint | Effect::Dependencies | Effect::Groups;

constexpr Attribute appearanceRows[] = {
    appearanceRow(u"color", at<&RVComputeGob::color>()),
};
// `accent` is a second name for the border member, so a change through either name changes the
// same value. It is never written itself, which keeps the value from appearing twice in a
// definition.
constexpr Attribute valueRows[] = {
    appearanceRow(u"format", at<&RVComputeGob::format>(), RootKind::Format),
    {.name = u"expression",
     .field = at<&RVComputeGob::expression>(),
     .kind = RootKind::Any,
     .effects = computed},
    appearanceRow(u"alignment", at<&RVComputeGob::alignment>()),
    borderRow(at<RVComputeGob, &RVGob::border>()),
    {.name = u"accent",
     .field = at<RVComputeGob, &RVGob::border>(),
     .written = Written::Never,
     .effects = Effect::Repaint,
     .listed = false},
    {.name = u"width.autosize", .field = at<RVComputeGob, &RVGob::widthAutosize>(), .form = Form::YesNo},
};
// `coltype` has no field, because its hook derives the answer from the expression; it can't be
// set. `crosstab.repeat` is the opposite case: it is read from the statement and written back, but
// neither described nor modified.
constexpr Attribute lastRows[] = {
    {.name = u"coltype", .inStatement = false, .inModify = false, .hooks = &typeHooks},
    {.name = u"crosstab.repeat",
     .field = at<&RVComputeGob::crosstabRepeat>(),
     .form = Form::YesNo,
     .written = Written::Always,
     .inDescribe = false,
     .inModify = false,
     .listed = false},
    {.name = u"lineremove", .field = at<&RVComputeGob::lineRemove>(), .form = Form::YesNo},
    {.name = u"multiline", .field = at<&RVComputeGob::multiLine>(), .form = Form::YesNo},
};

}  // namespace

// The table is built on the first call and shared by all computed fields. It therefore holds no
// addresses within an object, only the way from an object to its base or member, which basePart
// and memberPart supply for the tables of other types.
const AttributeTable& RVComputeGob::attributes() const {
    static const AttributeTable table{
        AttributeTable::Part{gobAttributes(), basePart<RVComputeGob, RVGob>()},
        AttributeTable::Part{fontAttributes(), memberPart<&RVComputeGob::font>()},
        AttributeTable::Part{backgroundAttributes(), memberPart<&RVComputeGob::background>()},
        std::span(appearanceRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVComputeGob, &RVGob::place>()},
        std::span(valueRows),
        AttributeTable::Part{htmlLinkAttributes(), memberPart<&RVComputeGob::htmlLink>()},
        AttributeTable::Part{htmlValueAttributes(), memberPart<&RVComputeGob::htmlValue>()},
        std::span(lastRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVComputeGob, &RVGob::accessible>()},
    };
    return table;
}

namespace {

// Returns whether the report has this property. Some only apply to fields in rich text.
bool applies(const RVInstance& instance, std::u16string_view property) {
    // In a report of another style, `multiline` gives false, and describe and modify answer Failed
    // without looking at the attribute table. `color` passes in every style.
    return instance.style == RVPresentationStyle::RichText ||
           (property != u"width.autosize" && property != u"lineremove" && property != u"multiline");
}

}  // namespace

Answer RVComputeGob::describe(RVDescribeContext& context, std::u16string_view property) {
    return applies(context.instance, property) ? RVGob::describe(context, property) : Answer::Failed;
}

Answer RVComputeGob::modify(RVSyntaxContext& context, std::u16string_view property) {
    return applies(context.instance, property) ? RVGob::modify(context, property) : Answer::Failed;
}

bool RVComputeGob::complete(RVSyntaxContext& context) {
    // A format from the statement is kept. Otherwise a Date expression, for example, gets the
    // default format of RVColumnType::Date.
    if (!format) format = rvGobDefaultFormat(valueType());
    // The test for 0 keeps a field that already has a number from using up another one.
    if (number == 0) takeNumber(context.instance);
    return true;
}

void RVComputeGob::takeNumber(RVInstance& instance) {
    // The counter holds the last number given out: at 1000, the field gets 1001. At 31999 it still
    // gets 32000, but after that the counter stops and `number` stays 0.
    if (instance.computedFieldCounter < lastNumber) number = ++instance.computedFieldCounter;
}

RVColumnType valueTypeOf(const RVExprRoot& expression) {
    switch (expression.kind) {
        case RootKind::Number:
        case RootKind::Measure:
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

RVColumnType RVComputeGob::valueType() const {
    return valueTypeOf(*expression);
}

std::uint32_t rvComputeFormatText(std::u16string& out, const RVInstance& instance, const RVComputeGob& gob) {
    const RVExprRoot& root = *gob.expression;
    std::u16string buffer;
    // Without a tree there is nothing to evaluate, so the text of the attribute is appended
    // without the format. The result 0 means that no color was specified.
    if (!root.tree) {
        out += rvExprTextAttr(instance, gob.expression, buffer);
        return 0;
    }
    // A page mark takes the place of a value. It is appended as it is, so neither the format nor
    // its color applies.
    if (std::u16string_view mark = rvExprPageMark(*root.tree, instance); !mark.empty()) {
        out += mark;
        return 0;
    }
    // Keeps the row from lying behind the last one. With 5 rows and evaluation row 7, lastRow is 4
    // and row 4 is evaluated. Without a table or without rows, lastRow is 0, so an expression that
    // needs no data can still be shown.
    const std::int32_t lastRow = instance.table ? std::max(instance.table->rowCount() - 1, 0) : 0;
    const RVExprEvalContext context(instance, std::min<std::int32_t>(instance.evaluation.row, lastRow));
    TextBuffer text;
    const CellValue value = rvExprEvalValue(*root.tree, context, text);
    // The view may point into `buffer`, so the buffer must stay unchanged until the value is
    // formatted.
    const std::u16string_view format = rvExprTextAttr(instance, gob.format, buffer);
    const RVColumnType type = gob.valueType();
    return isNull(value) ? rvNullFormatText(out, type, format) : rvValueFormatText(out, value, type, format);
}

// The row parameter has no name because the text is always made for the evaluation row, which the
// caller has to set beforehand. The text is appended, so the height is only right if buffer()
// hands out an empty string.
int RVComputeGob::autoHeight(RVInstance& instance, RVPaintContext& context, int) {
    std::u16string& text = context.buffer();
    rvComputeFormatText(text, instance, *this);
    return context.textHeight(*this, font, alignment, text);
}

int RVComputeGob::displayWidth(RVInstance& instance, RVPaintContext& context, int) {
    std::u16string& text = context.buffer();
    rvComputeFormatText(text, instance, *this);
    // DT_NOPREFIX makes an ampersand count as a character. Otherwise it would be taken as the mark
    // for an underlined letter and be missing from the width.
    return context.textWidth(*this, font, alignment, text, DT_NOPREFIX);
}

}  // namespace rowvane
