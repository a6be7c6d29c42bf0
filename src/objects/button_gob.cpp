#include "objects/button_gob.h"

namespace rowvane {

namespace {

constexpr Attribute buttonSwitch(const char16_t* name, FieldAccess field, bool fallback) {
    Attribute row = switchRow(name, field, fallback, Written::Always);
    row.answersOneZero = true;
    return row;
}

}  // namespace

const AttributeTable& RVButtonGob::attributes() const {
    static constexpr Attribute actionRows[] = {
        appearanceRow(u"filename", at<&RVButtonGob::fileName>(), RootKind::Text),
        appearanceRow(u"action", at<&RVButtonGob::action>()),
        appearanceRow(u"vtextalign", at<&RVButtonGob::verticalAlign>()),
        appearanceRow(u"htextalign", at<&RVButtonGob::horizontalAlign>()),
    };
    static constexpr Attribute textRows[] = {
        appearanceRow(u"color", at<&RVButtonGob::color>()),
        appearanceRow(u"text", at<&RVButtonGob::text>(), RootKind::Text),
        buttonSwitch(u"defaultpicture", at<&RVButtonGob::defaultPicture>(), false),
        buttonSwitch(u"suppresseventprocessing", at<&RVButtonGob::suppressEvents>(), false),
        buttonSwitch(u"enabled", at<&RVButtonGob::enabled>(), true),
        {.name = u"border",
         .field = at<&RVButtonGob::unusedBorder>(),
         .inDescribe = false,
         .inModify = false},
        appearanceRow(u"transparentcolor", at<&RVButtonGob::transparentColor>()),
        appearanceRow(u"rotation", at<&RVButtonGob::rotation>()),
        appearanceRow(u"page", at<&RVButtonGob::page>()),
    };
    static const AttributeTable table{
        AttributeTable::Part{fixedGobAttributes(), basePart<RVButtonGob, RVGob>()},
        AttributeTable::Part{fontAttributes(), memberPart<&RVButtonGob::font>()},
        AttributeTable::Part{backgroundAttributes(), memberPart<&RVButtonGob::background>()},
        std::span(actionRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<RVButtonGob, &RVGob::place>()},
        std::span(textRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<RVButtonGob, &RVGob::accessible>()},
    };
    return table;
}

}  // namespace rowvane
