#include "objects/bitmap_gob.h"

namespace rowvane {

const AttributeTable& RVBitmapGob::attributes() const {
    static constexpr Attribute fileRows[] = {
        appearanceRow(u"filename", at<&RVBitmapGob::fileName>(), RootKind::Text),
    };
    static constexpr Attribute pictureRows[] = {
        {.name = u"stretch",
         .field = at<&RVBitmapGob::stretch>(),
         .effects = Effect::Repaint | Effect::Dependencies,
         .inDescribe = false,
         .listed = false},
        borderRow(at<RVBitmapGob, &RVGob::border>()),
        appearanceRow(u"invert", at<&RVBitmapGob::invert>()),
        appearanceRow(u"transparentcolor", at<&RVBitmapGob::transparentColor>()),
        appearanceRow(u"rotation", at<&RVBitmapGob::rotation>()),
        appearanceRow(u"page", at<&RVBitmapGob::page>()),
    };
    static constexpr Attribute htmlRows[] = {
        appearanceRow(u"html.appendedhtml", at<&RVBitmapGob::appendedHtml>(), RootKind::Text),
    };
    static const AttributeTable table{
        AttributeTable::Part{fixedGobAttributes(), basePart<RVBitmapGob, RVGob>()},
        std::span(fileRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVBitmapGob, &RVGob::place>()},
        std::span(pictureRows),
        AttributeTable::Part{htmlLinkAttributes(), memberPart<&RVBitmapGob::htmlLink>()},
        std::span(htmlRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVBitmapGob, &RVGob::accessible>()},
    };
    return table;
}

}  // namespace rowvane
