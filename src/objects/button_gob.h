#pragma once

#include "core/gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// A button that performs an action when it is clicked, such as retrieve, next page or save, or one of the
// host program.
class RVButtonGob : public RVGob {
 public:
    RVButtonGob() : RVGob(RVGobKind::Button) {}

    std::u16string_view keyword() const override { return u"button"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute text, color, action, verticalAlign, horizontalAlign;
    RVAttribute fileName, transparentColor, rotation, page;  // of the picture
    RVAttribute unusedBorder;                                // contained in definitions, but never drawn
    bool defaultPicture = false;
    bool suppressEvents = false;
    bool enabled = true;
    RVFont font;
    RVBackground background;
};

}  // namespace rowvane
