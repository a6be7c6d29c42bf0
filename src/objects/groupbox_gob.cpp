#include "objects/groupbox_gob.h"

namespace rowvane {

const AttributeTable& RVGroupBoxGob::attributes() const {
    static constexpr Attribute appearanceRows[] = {
        appearanceRow(u"color", at<&RVGroupBoxGob::color>()),
        borderRow(at<RVGroupBoxGob, &RVGob::border>()),
    };
    static constexpr Attribute captionRows[] = {
        appearanceRow(u"text", at<&RVGroupBoxGob::text>(), RootKind::Text),
    };
    static const AttributeTable table{
        AttributeTable::Part{gobAttributes(), basePart<RVGroupBoxGob, RVGob>()},
        AttributeTable::Part{fontAttributes(), memberPart<&RVGroupBoxGob::font>()},
        AttributeTable::Part{backgroundAttributes(), memberPart<&RVGroupBoxGob::background>()},
        std::span(appearanceRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVGroupBoxGob, &RVGob::place>()},
        std::span(captionRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVGroupBoxGob, &RVGob::accessible>()},
    };
    return table;
}

}  // namespace rowvane
