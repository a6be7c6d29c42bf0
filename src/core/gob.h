#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/object.h"

namespace rowvane {

class RVPaintContext;

enum class SlideUp : std::uint8_t { No, AllAbove, DirectlyAbove };

// Where an object stands in its band, in report units.
struct GobPlace {
    RVAttribute x, y, width, height;
};

struct Accessibility {
    RVAttribute name, description;
    std::int32_t role = 0;
};

// What every object has, whatever it shows.
struct GobCommon {
    std::u16string name;  // lower case
    RVBand* band = nullptr;
    RVAttribute visible, tag, pointer;
    GobPlace place;
    RVAttribute border;
    Accessibility accessible;

    bool moveable = false;
    bool resizeable = false;
    bool sizeToDisplay = false;
    bool rightToLeft = false;
    bool slideLeft = false;
    bool heightAutosize = false;
    bool widthAutosize = false;
    bool hideSnaked = false;  // not drawn in the second and later columns of a page
    SlideUp slideUp = SlideUp::No;

    bool suppressed = false;  // its value repeats that of the row before; set row by row while painting

    // On every row.
    bool isHidden() const { return visible && visible->isLiteral() && literalNumber(visible) == 0; }
};

// The base of everything that a band shows: texts, columns, computed fields, pictures, shapes, nested
// reports. A class derives from it, holds its own attributes as plain members and lists all in one
// AttributeTable; the engine in attribute_table.h reads, describes, modifies and writes from that table.
//
// Geometry is in device pixels at the current zoom, for the instance's evaluation row.
class RVGob : public RVObject, public GobCommon {
 public:
    explicit RVGob(RVGobKind kind) : kind_(kind) {}

    RVGobKind kind() const { return kind_; }

    // The statement's keyword, which is also what Describe answers to "type".
    virtual std::u16string_view keyword() const = 0;
    // All attributes of the class, and the object as the class for which the table was written: `return
    // this;`.
    virtual const AttributeTable& attributes() const = 0;
    virtual void* self() = 0;
    // Reads the attributes of the statement, up to its closing parenthesis.
    virtual bool read(RVSyntaxContext&);
    // The attributes that each such statement has to give.
    virtual std::vector<std::u16string_view> neededAttributes() const {
        return {u"x", u"y", u"width", u"height"};
    }
    // Called when they are there, before the object enters its band. False refuses the statement.
    virtual bool complete(RVSyntaxContext&) { return true; }

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    virtual int x(const RVInstance&) const;
    virtual int y(const RVInstance&) const;
    virtual int width(const RVInstance&) const;
    virtual int height(const RVInstance&) const;
    // The height that the content needs; 0 for objects without content.
    virtual int autoHeight(RVInstance&, RVPaintContext&, int /*row*/) { return 0; }
    // The width that the displayed value takes.
    virtual int displayWidth(RVInstance& instance, RVPaintContext&, int /*row*/) { return width(instance); }
    // The column of the data source that the object shows, from 1; 0 for every other object.
    virtual int tableColumn() const { return 0; }
    // The expression of a computed field; null for every other object.
    virtual const RVExprRoot* computedValue() const { return nullptr; }
    // Where the large value that the object shows is stored; none for every other object.
    struct LargeValueSource {
        int column;
        std::u16string_view table, keyClause;
        const RVAttribute* backImage = nullptr;  // names the column of a picture that lies behind it
    };
    virtual std::optional<LargeValueSource> largeValueSource() const { return std::nullopt; }
    // The right edge by the literal place, in report units.
    virtual std::int32_t designRight() const;
    // The same with the border: what the report's width goes by.
    std::int32_t designRightWithBorder(const RVInstance&) const;

 private:
    RVGobKind kind_;
};

// The attributes of RVGob itself, in written order; the place; the accessibility texts. Class tables take
// them in as parts.
const AttributeTable& gobAttributes();
// The same for objects that hold no text: they neither grow nor run from right to left.
const AttributeTable& fixedGobAttributes();
const AttributeTable& gobPlaceAttributes();
const AttributeTable& gobAccessibilityAttributes();

// Reads the statement of an object, behind "(", and puts the object into the band that it names. Null when
// the statement is refused.
RVGob* readGob(RVSyntaxContext&, std::unique_ptr<RVGob>);
// The same for an object whose attributes are there: it names its band.
RVGob* enterGob(RVSyntaxContext&, std::unique_ptr<RVGob>);

}  // namespace rowvane
