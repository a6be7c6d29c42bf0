#pragma once

#include "core/gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// A picture from a file, in its own size or stretched to that of the object.
class RVBitmapGob : public RVGob {
 public:
    RVBitmapGob() : RVGob(RVGobKind::Bitmap) {}

    std::u16string_view keyword() const override { return u"bitmap"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute fileName, stretch, invert, transparentColor, rotation, page;
    RVHtmlLink htmlLink;
    RVAttribute appendedHtml;
};

}  // namespace rowvane
