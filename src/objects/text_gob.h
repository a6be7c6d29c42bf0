#pragma once

#include "core/gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// A text in a band, such as a heading or a label. It can be the value of an expression.
class RVTextGob : public RVGob {
 public:
    RVTextGob() : RVGob(RVGobKind::Text) {}

    std::u16string_view keyword() const override { return u"text"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    std::vector<std::u16string_view> neededAttributes() const override {
        return {u"x", u"y", u"width", u"height", u"text"};
    }
    int autoHeight(RVInstance&, RVPaintContext&, int row) override;
    int displayWidth(RVInstance&, RVPaintContext&, int row) override;

    RVAttribute text, color, alignment;
    RVFont font;
    RVBackground background;
    RVHtmlLink htmlLink;
    HtmlValue htmlValue;
};

}  // namespace rowvane
