#include "objects/text_gob.h"

#include "core/expression.h"
#include "objects/paint_context.h"

namespace rowvane {

namespace {

constexpr Attribute styleRows[] = {
    appearanceRow(u"color", at<&RVTextGob::color>()),
    appearanceRow(u"alignment", at<&RVTextGob::alignment>()),
    borderRow(at<RVTextGob, &RVGob::border>()),
    {.name = u"accent",
     .field = at<RVTextGob, &RVGob::border>(),
     .written = Written::Never,
     .effects = Effect::Repaint,
     .listed = false},
};

constexpr Attribute textRows[] = {
    {.name = u"text",
     .field = at<&RVTextGob::text>(),
     .kind = RootKind::Text,
     .effects = Effect::Repaint | Effect::Dependencies | Effect::RowHeights},
};

}  // namespace

const AttributeTable& RVTextGob::attributes() const {
    static const AttributeTable table{
        AttributeTable::Part{gobAttributes(), basePart<RVTextGob, RVGob>()},
        AttributeTable::Part{fontAttributes(), memberPart<&RVTextGob::font>()},
        AttributeTable::Part{backgroundAttributes(), memberPart<&RVTextGob::background>()},
        std::span(styleRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVTextGob, &RVGob::place>()},
        std::span(textRows),
        AttributeTable::Part{htmlLinkAttributes(), memberPart<&RVTextGob::htmlLink>()},
        AttributeTable::Part{htmlValueAttributes(), memberPart<&RVTextGob::htmlValue>()},
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVTextGob, &RVGob::accessible>()},
    };
    return table;
}

int RVTextGob::autoHeight(RVInstance& instance, RVPaintContext& context, int) {
    return context.textHeight(*this, font, alignment, rvExprTextAttr(instance, text, context.buffer()));
}

int RVTextGob::displayWidth(RVInstance& instance, RVPaintContext& context, int) {
    return context.textWidth(*this, font, alignment, rvExprTextAttr(instance, text, context.buffer()), 0);
}

}  // namespace rowvane
