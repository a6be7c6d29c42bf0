#include "objects/inkpic_gob.h"

#include "core/attributes/colors.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "objects/column_number.h"

namespace rowvane {

namespace {

// Old definitions can contain a template, which is ignored.
constexpr AttributeHooks templateHooks = {.read = [](RVSyntaxContext& context, void*, const Attribute&) {
    return readExpression(context, RootKind::Text) != nullptr;
}};

// Stores the current value of a system color, because ink keeps its color when the colors of the desktop
// change.
Answer modifyColor(RVSyntaxContext& context, void* holder, const Attribute& attribute) {
    auto color = readInteger(context);
    if (!color) return Answer::Failed;
    *std::get<std::int32_t*>(attribute.field(holder)) =
        static_cast<std::int32_t>(rvColorToRGB(static_cast<RVColor>(*color)));
    return Answer::Done;
}
constexpr AttributeHooks colorHooks = {.modify = modifyColor};

constexpr Attribute colorRow(const char16_t* name, FieldAccess field) {
    Attribute row = numberRow(name, field);
    row.hooks = &colorHooks;
    return row;
}

}  // namespace

const AttributeTable& RVInkPicGob::attributes() const {
    static constexpr Attribute columnRows[] = {
        columnNumberRow(at<&RVInkPicGob::column>()),
    };
    static constexpr Attribute inkRows[] = {
        borderRow(at<RVInkPicGob, &RVGob::border>()),
        textRow(u"table", at<&RVInkPicGob::table>()),
        keyClauseRow(at<&RVInkPicGob::keyClause>()),
        {.name = u"template", .inModify = false, .hooks = &templateHooks},
        appearanceRow(u"backimage", at<&RVInkPicGob::backImage>(), RootKind::Text),
        switchRow(u"inkpic.autoerase", at<&RVInkPicGob::autoErase>(), false, Written::WhenSet),
        colorRow(u"inkpic.backcolor", at<&RVInkPicGob::backColor>()),
        switchRow(u"inkpic.dynamicrendering", at<&RVInkPicGob::dynamicRendering>(), true, Written::Always),
        switchRow(u"inkpic.highcontrastink", at<&RVInkPicGob::highContrastInk>(), true, Written::Always),
        switchRow(u"inkpic.inkenabled", at<&RVInkPicGob::inkEnabled>(), true, Written::Always),
        switchRow(u"enabled", at<&RVInkPicGob::enabled>(), true, Written::Always),
        switchRow(u"ink.antialiased", at<&RVInkPicGob::antialiased>(), false, Written::WhenSet),
        switchRow(u"ink.ignorepressure", at<&RVInkPicGob::ignorePressure>(), false, Written::WhenSet),
        numberRow(u"inkpic.collectionmode", at<&RVInkPicGob::collectionMode>()),
        numberRow(u"inkpic.editmode", at<&RVInkPicGob::editMode>()),
        {.name = u"inkpic.eraserwidth",
         .field = at<&RVInkPicGob::eraserWidth>(),
         .form = Form::Integer,
         .fallback = 212,
         .written = Written::Always,
         .effects = Effect::Repaint},
        numberRow(u"inkpic.erasermode", at<&RVInkPicGob::eraserMode>()),
        numberRow(u"inkpic.marginx", at<&RVInkPicGob::marginX>()),
        numberRow(u"inkpic.marginy", at<&RVInkPicGob::marginY>()),
        numberRow(u"inkpic.picturesizemode", at<&RVInkPicGob::pictureSizeMode>()),
        colorRow(u"ink.color", at<&RVInkPicGob::inkColor>()),
        numberRow(u"ink.height", at<&RVInkPicGob::inkHeight>()),
        numberRow(u"ink.width", at<&RVInkPicGob::inkWidth>()),
        numberRow(u"ink.pentip", at<&RVInkPicGob::penTip>()),
        numberRow(u"ink.transparency", at<&RVInkPicGob::transparency>()),
    };
    static const AttributeTable table{
        AttributeTable::Part{fixedGobAttributes(), basePart<RVInkPicGob, RVGob>()},
        std::span(columnRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVInkPicGob, &RVGob::place>()},
        std::span(inkRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVInkPicGob, &RVGob::accessible>()},
    };
    return table;
}

bool RVInkPicGob::complete(RVSyntaxContext& context) {
    return isBlobColumn(context, column);
}

}  // namespace rowvane
