#pragma once

#include <string>

#include "core/object.h"

namespace rowvane {

class RVPaintContext;

enum class SlideUp : std::uint8_t { No, AllAbove, DirectlyAbove };

// The base of everything that a band shows: texts, columns, computed fields, pictures, shapes, nested
// reports. A class derives from it, holds its attributes as plain members and lists them in one
// AttributeTable; the engine in attribute_table.h parses, describes, modifies and writes from that table.
//
// Geometry is in device pixels at the current zoom, for the instance's evaluation row.
class RVGob : public RVVisualObject {
 public:
    explicit RVGob(RVGobKind kind) : kind_(kind) {}

    RVGobKind kind() const { return kind_; }

    // All attributes of the class, and the object as the type for which the table was written.
    virtual const AttributeTable& attributes() const = 0;
    virtual void* self() = 0;

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    virtual int x(const RVInstance&) const = 0;
    virtual int y(const RVInstance&) const = 0;
    virtual int width(const RVInstance&) const = 0;
    virtual int height(const RVInstance&) const = 0;
    // The height that the content needs; 0 for objects without content.
    virtual int autoHeight(RVInstance&, RVPaintContext&, int /*row*/) { return 0; }
    // The width that the displayed value takes.
    virtual int displayWidth(RVInstance& instance, RVPaintContext&, int /*row*/) { return width(instance); }
    // The literal x and width, without evaluating expressions.
    virtual int designX(const RVInstance&) const = 0;
    virtual int designWidth(const RVInstance&) const = 0;
    virtual int border(const RVInstance&) const { return 0; }

    std::u16string name;  // lower case
    RVBand* band = nullptr;
    RVAttribute visible;
    RVAttribute tag;
    RVAttribute pointer;

    bool moveable = false;
    bool resizeable = false;
    bool sizeToDisplay = false;
    bool rightToLeft = false;
    bool slideLeft = false;
    bool heightAutosize = false;
    bool widthAutosize = false;
    bool hideSnaked = false;  // not drawn in the second and later columns of a page
    SlideUp slideUp = SlideUp::No;

    bool generated = false;   // a copy made by the label layout: not part of the definition
    bool suppressed = false;  // its value repeats that of the row before; set row by row while painting

 private:
    RVGobKind kind_;
};

}  // namespace rowvane
