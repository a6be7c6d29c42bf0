#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/object.h"

namespace rowvane {

class RVPaintContext;

enum class SlideUp : std::uint8_t { No, AllAbove, DirectlyAbove };

// The position and size of an object in its band, in report units.
struct GobPlace {
    RVAttribute x, y, width, height;
};

struct Accessibility {
    RVAttribute name, description;
    std::int32_t role = 0;
};

// The members that all objects have.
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

    // The value repeats the one in the previous row; set for each row while painting.
    bool suppressed = false;

    // Returns true if the object is hidden in all rows.
    bool isHidden() const { return visible && visible->isLiteral() && literalNumber(visible) == 0; }
};

// The base class of all objects in bands: texts, columns, computed fields, pictures, shapes, nested reports.
// A derived class stores its own attributes in members, and lists all its attributes in an AttributeTable.
// The functions in attribute_table.h use this table to read, describe, modify and write them.
//
// x(), y(), width() and height() return pixels of the current device at the current zoom, for the evaluation
// row of the instance.
class RVGob : public RVObject, public GobCommon {
 public:
    explicit RVGob(RVGobKind kind) : kind_(kind) {}

    RVGobKind kind() const { return kind_; }

    // Returns the keyword of the statement. The property "type" has the same value.
    virtual std::u16string_view keyword() const = 0;
    // Returns all attributes of the class.
    virtual const AttributeTable& attributes() const = 0;
    // Returns `this`, as a pointer to the class for which the attribute table was written.
    virtual void* self() = 0;
    // Reads the attributes of the statement, up to its closing parenthesis.
    virtual bool read(RVSyntaxContext&);
    // Returns the attributes that the statement must contain.
    virtual std::vector<std::u16string_view> neededAttributes() const {
        return {u"x", u"y", u"width", u"height"};
    }
    // Called after the attributes have been read, before the object is added to its band. Returns false if
    // the statement is invalid.
    virtual bool complete(RVSyntaxContext&) { return true; }

    Answer describe(RVDescribeContext&, std::u16string_view property) override;
    Answer modify(RVSyntaxContext&, std::u16string_view property) override;
    void writeSyntax(RVDescribeContext&) override;

    virtual int x(const RVInstance&) const;
    virtual int y(const RVInstance&) const;
    virtual int width(const RVInstance&) const;
    virtual int height(const RVInstance&) const;
    // Returns the height that the content needs, or 0 for objects without content.
    virtual int autoHeight(RVInstance&, RVPaintContext&, int /*row*/) { return 0; }
    // Returns the width that the displayed value needs.
    virtual int displayWidth(RVInstance& instance, RVPaintContext&, int /*row*/) { return width(instance); }
    // Returns the number of the column that the object shows, from 1. Returns 0 for other objects.
    virtual int tableColumn() const { return 0; }
    // Returns the expression of a computed field. Returns null for other objects.
    virtual const RVExprRoot* computedValue() const { return nullptr; }
    // Describes where the large value that the object shows is stored. Other objects have none.
    struct LargeValueSource {
        int column;
        std::u16string_view table, keyClause;
        const RVAttribute* backImage = nullptr;  // the column with the background picture
    };
    virtual std::optional<LargeValueSource> largeValueSource() const { return std::nullopt; }
    // Returns the right edge in report units, computed from the literals of position and width.
    virtual std::int32_t designRight() const;
    // Returns the right edge including the border. The width of the report depends on it.
    std::int32_t designRightWithBorder(const RVInstance&) const;

 private:
    RVGobKind kind_;
};

// The following tables are parts of the tables of object classes. This one lists the attributes of RVGob
// except position, size and accessibility.
const AttributeTable& gobAttributes();
// Lists the attributes of RVGob for objects without text, which have no automatic size and no writing
// direction.
const AttributeTable& fixedGobAttributes();
const AttributeTable& gobPlaceAttributes();
const AttributeTable& gobAccessibilityAttributes();

// Reads the statement of an object, after its "(", and adds the object to the band that it specifies. Returns
// null if the statement is invalid.
RVGob* readGob(RVSyntaxContext&, std::unique_ptr<RVGob>);
// Adds an object to its band. Its attributes, including the band, are set already. Returns null if required
// attributes are missing.
RVGob* enterGob(RVSyntaxContext&, std::unique_ptr<RVGob>);

}  // namespace rowvane
