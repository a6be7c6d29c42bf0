#include "objects/text_gob.h"

namespace rowvane {

namespace {

constexpr Effect look = Effect::Repaint | Effect::Dependencies;

constexpr Attribute styleRows[] = {
    {.name = u"color", .field = at<&RVTextGob::color>(), .effects = look},
    {.name = u"alignment", .field = at<&RVTextGob::alignment>(), .effects = look},
    {.name = u"border", .field = at<RVTextGob, &RVGob::border>(), .effects = look | Effect::ReportWidth},
    {.name = u"accent",
     .field = at<RVTextGob, &RVGob::border>(),
     .written = Written::Never,
     .effects = look | Effect::ReportWidth,
     .listed = false},
};

constexpr Attribute textRows[] = {
    {.name = u"text",
     .field = at<&RVTextGob::text>(),
     .kind = RootKind::Text,
     .effects = look | Effect::RowHeights},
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

bool RVTextGob::complete(RVSyntaxContext&) {
    return place.x && place.y && place.height && place.width && text;
}

}  // namespace rowvane
