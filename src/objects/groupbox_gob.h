#pragma once

#include "core/gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// A frame with a caption around other objects.
class RVGroupBoxGob : public RVGob {
 public:
    RVGroupBoxGob() : RVGob(RVGobKind::GroupBox) {}

    std::u16string_view keyword() const override { return u"groupbox"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute text, color;
    RVFont font;
    RVBackground background;
};

}  // namespace rowvane
