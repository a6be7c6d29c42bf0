#pragma once

#include <string>

#include "paint/cell_look.h"
#include "platform/draw/geometry.h"
#include "xhtml/css_rules.h"

namespace rowvane {

class RVInstance;
struct PageSettings;

// The lengths of a page: thousandths of an inch, or pixels where the report has pixels.
struct PageUnits {
    explicit PageUnits(const RVInstance&);

    bool arePixels;
    int perInch;

    // "1.250in" or "120px".
    std::u16string text(int length) const;
    int ofPixels(int pixels) const { return pixels * perInch / screenPixels; }

    static constexpr int screenPixels = 96;
};

// How an object looks that shows text or a picture.
class CellStyles {
 public:
    CellStyles(const RVInstance&, const PageSettings&, bool isInsideOther);

    Declarations look(const CellLook&) const;
    // With a border or a background of its own, a text is as high as its object.
    Declarations place(const Rect&, const CellLook&, bool hasHeight) const;
    // For those that are nothing but an area.
    Declarations place(const Rect&) const;
    PageUnits units() const { return units_; }

 private:
    std::u16string font(const RealFont&) const;
    bool isOwnBackground(const CellLook&) const;
    // The settings may ask for it: where borders are thicker than a line, they get two pixels outside the
    // text.
    bool isThinned(BorderStyle) const;

    const PageUnits units_;
    const Color reportColor_;
    const bool isGridLike_, isInsideOther_, thinsBorders_;
};

std::u16string colorText(Color);

}  // namespace rowvane
