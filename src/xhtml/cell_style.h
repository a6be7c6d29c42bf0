#pragma once

#include <string>

#include "paint/cell_look.h"
#include "platform/draw/geometry.h"
#include "xhtml/css_rules.h"

namespace rowvane {

class RVInstance;
struct PageSettings;

// The units of a page: thousandths of an inch, or pixels if the report is measured in pixels.
struct PageUnits {
    explicit PageUnits(const RVInstance&);

    bool arePixels;
    int perInch;

    // Converts a length to CSS, such as "1.250in" or "120px".
    std::u16string text(int length) const;
    int ofPixels(int pixels) const { return pixels * perInch / screenPixels; }

    static constexpr int screenPixels = 96;
};

// Creates the CSS declarations for objects that show text or a picture.
class CellStyles {
 public:
    CellStyles(const RVInstance&, const PageSettings&, bool isInsideOther);

    Declarations look(const CellAppearance&) const;
    // Returns the position of an object. Without `hasHeight`, the height depends on the text, but is at least
    // that of the object if this has a border or a background of its own.
    Declarations place(const Rect&, const CellAppearance&, bool hasHeight) const;
    // Returns the position of a plain rectangle.
    Declarations place(const Rect&) const;
    PageUnits units() const { return units_; }

 private:
    std::u16string font(const RealFont&) const;
    // Returns whether the user's setting for thin borders applies to a border. Such a border has no negative
    // margin. Instead, the object is moved by the width of the border.
    bool isThinned(BorderStyle) const;

    const PageUnits units_;
    const bool isGridLike_, isInsideOther_, thinsBorders_;
};

std::u16string colorText(Color);

}  // namespace rowvane
