#pragma once

#include "core/gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// The base class of rectangles and ellipses, and itself a plain rectangle. A pen draws the outline, and a
// brush fills the inside.
class RVRectGob : public RVGob {
 public:
    explicit RVRectGob(RVGobKind kind = RVGobKind::Rectangle) : RVGob(kind) {}

    std::u16string_view keyword() const override { return u"rectangle"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVPen pen;
    RVBrush brush;
    RVBackground background;
};

class RVEllipseGob : public RVRectGob {
 public:
    RVEllipseGob() : RVRectGob(RVGobKind::Ellipse) {}
    std::u16string_view keyword() const override { return u"ellipse"; }
};

class RVRoundRectGob : public RVRectGob {
 public:
    RVRoundRectGob() : RVRectGob(RVGobKind::RoundRectangle) {}

    std::u16string_view keyword() const override { return u"roundrectangle"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute ellipseHeight, ellipseWidth;  // of the rounded corners
};

// A line between two points.
class RVLineGob : public RVGob {
 public:
    RVLineGob() : RVGob(RVGobKind::Line) {}

    std::u16string_view keyword() const override { return u"line"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    std::vector<std::u16string_view> neededAttributes() const override {
        return {u"x1", u"y1", u"x2", u"y2"};
    }

    int x(const RVInstance&) const override;
    int y(const RVInstance&) const override;
    int width(const RVInstance&) const override;
    int height(const RVInstance&) const override;
    std::int32_t designRight() const override;

    RVAttribute x1, y1, x2, y2;
    RVBackground background;
    RVPen pen;
};

}  // namespace rowvane
