#pragma once

#include <optional>
#include <string_view>

#include "layout/borders.h"
#include "platform/draw/canvas.h"
#include "platform/draw/font.h"

namespace rowvane {

class RVGob;
class RVInstance;
class RVPaintContext;
struct RVBackground;

// How an object looks on the evaluation row, in windows, on paper and on pages alike. What people may read in
// it rvCellText and rvComputeFormatText tell.
struct CellLook {
    const RealFont* font = nullptr;  // none for what has no text
    Color color = 0;                 // of the text; a format may choose another one
    Color borderColor = 0;
    std::optional<Color> background;  // none: transparent
    int alignment = 0;                // left, right, centred, justified
    BorderStyle border = BorderStyle::None;
    bool isRightToLeft = false;
    bool hasLeading = false;  // between its lines, as the font has it

    bool operator==(const CellLook&) const = default;

    // Sunken and raised borders have their own light and shadow.
    bool hasBorderColor() const {
        return border == BorderStyle::ShadowBox || border == BorderStyle::Box ||
               border == BorderStyle::Underline;
    }
    // As style sheets call it.
    std::u16string_view borderColorName() const {
        return border == BorderStyle::Underline ? u"border-bottom-color" : u"border-color";
    }

    int lineHeight() const { return font->metrics().height + font->metrics().externalLeading; }
    // Where there is no room for a second line, a text stays on one, in the middle of its place.
    bool hasLines(int height) const { return height * 2 >= lineHeight() * 3; }
    int lineIn(int height) const {
        if (!hasLines(height)) return height;
        return hasLeading ? lineHeight() : font->metrics().height;
    }
};

CellLook cellLook(const RVInstance&, RVPaintContext&, const RVGob&);

// Returns the distance between text and the lines at the sides of its cell, in pixels. Grids have it
// everywhere, other cells only if they have a frame and are on the screen: printed text stays where its
// definition places it. withTextMargin shrinks the distance if the text needs the room.
int textMargin(const RVInstance&, BorderStyle, double zoom = 1);

// What fills the place of an object; none where one sees through.
std::optional<Color> colorBehind(const RVInstance&, const RVBackground&);

}  // namespace rowvane
