#include "core/gob.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/attributes/units.h"
#include "core/definition/describe_write.h"
#include "core/definition/report_lists.h"
#include "core/definition/syntax_read.h"
#include "core/expression.h"
#include "core/instance.h"

namespace rowvane {

namespace {

constexpr Choice slideUpWords[] = {
    {u"no", static_cast<int>(SlideUp::No)},
    {u"allabove", static_cast<int>(SlideUp::AllAbove)},
    {u"directlyabove", static_cast<int>(SlideUp::DirectlyAbove)},
    {u"false", static_cast<int>(SlideUp::No)},
    {u"off", static_cast<int>(SlideUp::No)},
    {u"0", static_cast<int>(SlideUp::No)},
};

bool readBand(RVSyntaxContext& context, void* object, const Attribute&) {
    RVBand* band = readBandReference(context);
    static_cast<RVGob*>(object)->band = band;
    return band != nullptr;
}

Answer describeBand(RVDescribeContext& context, void* object, const Attribute&) {
    const RVGob& gob = *static_cast<RVGob*>(object);
    answerText(context, gob.band ? bandName(context.instance, *gob.band) : u"?");
    return Answer::Done;
}

void writeBand(RVDescribeContext& context, void* object, const Attribute&) {
    const RVGob& gob = *static_cast<RVGob*>(object);
    if (!gob.band) return;
    context.output += u"band=";
    context.output += gob.band->reference(context.instance);
    context.output += u' ';
}

Answer describeKeyword(RVDescribeContext& context, void* object, const Attribute&) {
    answerText(context, static_cast<RVGob*>(object)->keyword());
    return Answer::Done;
}

Answer describeNames(RVDescribeContext& context, void* object, const Attribute&) {
    answerText(context, static_cast<RVGob*>(object)->attributes().listedNames());
    return Answer::Done;
}

constexpr AttributeHooks typeHooks = {.describe = describeKeyword}, namesHooks = {.describe = describeNames};
constexpr AttributeHooks bandHooks = {.read = readBand, .describe = describeBand, .write = writeBand};

constexpr Effect moved = Effect::Repaint | Effect::ReportWidth | Effect::Dependencies;

// In the order in which they are written. Objects without text don't have `rightToLeftRow` and `autosizeRow`.
constexpr Attribute firstRows[] = {
    {.name = u"type", .inStatement = false, .inModify = false, .hooks = &typeHooks},
    {.name = u"attributes", .inStatement = false, .inModify = false, .hooks = &namesHooks},
    {.name = u"name", .field = at<RVGob, &RVGob::name>(), .form = Form::Word, .inModify = false},
    {.name = u"visible",
     .field = at<RVGob, &RVGob::visible>(),
     .absent = u"1",
     .effects = Effect::Repaint | Effect::Dependencies | Effect::GridColumnOrder},
    {.name = u"pointer",
     .field = at<RVGob, &RVGob::pointer>(),
     .kind = RootKind::Pointer,
     .effects = Effect::Pointer},
    {.name = u"tag", .field = at<RVGob, &RVGob::tag>(), .kind = RootKind::Text},
    {.name = u"moveable",
     .field = at<RVGob, &RVGob::moveable>(),
     .form = Form::ZeroOne,
     .effects = Effect::Pointer},
    {.name = u"sizetodisplay",
     .field = at<RVGob, &RVGob::sizeToDisplay>(),
     .form = Form::ZeroOne,
     .inModify = false,
     .listed = false},
    {.name = u"resizeable",
     .field = at<RVGob, &RVGob::resizeable>(),
     .form = Form::ZeroOne,
     .effects = Effect::Pointer},
};
constexpr Attribute rightToLeftRow[] = {{.name = u"righttoleft",
                                         .field = at<RVGob, &RVGob::rightToLeft>(),
                                         .form = Form::ZeroOne,
                                         .effects = Effect::Repaint}};
constexpr Attribute slideLeftRow[] = {{.name = u"slideleft",
                                       .field = at<RVGob, &RVGob::slideLeft>(),
                                       .form = Form::YesNo,
                                       .effects = Effect::Repaint}};
constexpr Attribute autosizeRow[] = {{.name = u"height.autosize",
                                      .field = at<RVGob, &RVGob::heightAutosize>(),
                                      .form = Form::YesNo,
                                      .effects = Effect::RowHeights | Effect::Repaint}};
constexpr Attribute lastRows[] = {
    {.name = u"hidesnaked",
     .field = at<RVGob, &RVGob::hideSnaked>(),
     .form = Form::ZeroOne,
     .effects = Effect::Repaint,
     .listed = false},
    {.name = u"slideup",
     .field = at<RVGob, &RVGob::slideUp>(),
     .form = Form::Choice,
     .choices = slideUpWords,
     .effects = Effect::RowHeights | Effect::Repaint},
    {.name = u"band", .inModify = false, .hooks = &bandHooks},
};

constexpr Attribute placeRows[] = {
    {.name = u"x", .field = at<&GobPlace::x>(), .axis = Axis::Horizontal, .effects = moved},
    {.name = u"y",
     .field = at<&GobPlace::y>(),
     .axis = Axis::Vertical,
     .effects = moved | Effect::RowHeights},
    {.name = u"height",
     .field = at<&GobPlace::height>(),
     .axis = Axis::Vertical,
     .effects = moved | Effect::RowHeights},
    {.name = u"width", .field = at<&GobPlace::width>(), .axis = Axis::Horizontal, .effects = moved},
};

constexpr Attribute accessibilityRows[] = {
    {.name = u"accessibledescription", .field = at<&Accessibility::description>(), .kind = RootKind::Text},
    {.name = u"accessiblename", .field = at<&Accessibility::name>(), .kind = RootKind::Text},
    {.name = u"accessiblerole",
     .field = at<&Accessibility::role>(),
     .form = Form::Integer,
     .keepsOnBadNumber = true},
};

// Returns the number of pixels that a border adds to the width of an object.
int borderExtra(std::int32_t border) {
    switch (border) {
        case 1:
            return 4;
        case 2:
            return 1;
        case 3:
            return 4;  // a resizable frame
        case 5:
        case 6:
            return 2;
        default:
            return 0;
    }
}

}  // namespace

const AttributeTable& gobAttributes() {
    static const AttributeTable table{std::span(firstRows), std::span(rightToLeftRow),
                                      std::span(slideLeftRow), std::span(autosizeRow), std::span(lastRows)};
    return table;
}

const AttributeTable& fixedGobAttributes() {
    static const AttributeTable table{std::span(firstRows), std::span(slideLeftRow), std::span(lastRows)};
    return table;
}

const AttributeTable& gobPlaceAttributes() {
    static const AttributeTable table{std::span(placeRows)};
    return table;
}

const AttributeTable& gobAccessibilityAttributes() {
    static const AttributeTable table{std::span(accessibilityRows)};
    return table;
}

Answer RVGob::describe(RVDescribeContext& context, std::u16string_view property) {
    return describeAttribute(context, attributes(), self(), property);
}

Answer RVGob::modify(RVSyntaxContext& context, std::u16string_view property) {
    Answer answer = modifyAttribute(context, attributes(), self(), property);
    // A change of the appearance can also change the height.
    if (heightAutosize && has(context.effects, Effect::Repaint)) context.effects |= Effect::RowHeights;
    if (moveable || resizeable || pointer) context.instance.hasPointers = true;
    return answer;
}

bool RVGob::read(RVSyntaxContext& context) {
    return readAttributes(context, attributes(), self());
}

void RVGob::writeSyntax(RVDescribeContext& context) {
    context.output += keyword();
    context.output += u'(';
    writeAttributes(context, attributes(), self());
    context.output += u")\r\n";
}

int RVGob::x(const RVInstance& instance) const {
    return rvExprEvalIntAttr(instance, place.x);
}
int RVGob::y(const RVInstance& instance) const {
    return rvExprEvalIntAttr(instance, place.y);
}
int RVGob::width(const RVInstance& instance) const {
    return rvExprEvalIntAttr(instance, place.width);
}
int RVGob::height(const RVInstance& instance) const {
    return rvExprEvalIntAttr(instance, place.height);
}

namespace {

std::int32_t sumOf(std::int32_t a, std::int32_t b) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(std::int64_t{a} + b, INT32_MIN, INT32_MAX));
}

}  // namespace

std::int32_t RVGob::designRight() const {
    return sumOf(literalNumber(place.x), literalNumber(place.width));
}

std::int32_t RVGob::designRightWithBorder(const RVInstance& instance) const {
    // The frame of a group box is inside its rectangle.
    const int pixels = kind_ == RVGobKind::GroupBox ? 0 : borderExtra(literalNumber(border));
    return sumOf(designRight(), rvPixelsToUnitsX(instance, pixels));
}

namespace {

bool needs(RVSyntaxContext& context, const RVGob& gob, std::u16string_view attribute) {
    return syntaxError(
        context,
        std::u16string(u"'").append(gob.keyword()).append(u"' needs '").append(attribute).append(u"'."));
}

bool hasNeeded(RVSyntaxContext& context, RVGob& gob) {
    // In a rich-text report, the document determines the positions of fields.
    const bool isInText = context.instance.style == RVPresentationStyle::RichText &&
                          (gob.kind() == RVGobKind::Column || gob.kind() == RVGobKind::Compute);
    for (std::u16string_view name : gob.neededAttributes()) {
        if (isInText && gobPlaceAttributes().find(name)) continue;
        if (!hasAttribute(gob.attributes(), gob.self(), name)) return needs(context, gob, name);
    }
    return true;
}

}  // namespace

RVGob* readGob(RVSyntaxContext& context, std::unique_ptr<RVGob> gob) {
    const bool read = gob->read(context);
    // In a rich-text report, fields are part of the detail text.
    if (!gob->band && context.instance.style == RVPresentationStyle::RichText)
        gob->band = context.instance.detail.get();
    if (read && !gob->band) needs(context, *gob, u"band");
    RVGob* entered = read && gob->band ? enterGob(context, std::move(gob)) : nullptr;
    if (!entered) syntaxError(context);
    return entered;
}

RVGob* enterGob(RVSyntaxContext& context, std::unique_ptr<RVGob> gob) {
    RVInstance& instance = context.instance;
    if (!hasNeeded(context, *gob) || !gob->complete(context)) return nullptr;
    if (!gob->sizeToDisplay)
        instance.designWidth = std::max(instance.designWidth, gob->designRightWithBorder(instance));
    if (gob->moveable || gob->resizeable || gob->pointer) instance.hasPointers = true;
    RVBand& band = *gob->band;
    context.created = band.append(std::move(gob));
    instance.enterName(*context.created);
    return context.created;
}

}  // namespace rowvane
