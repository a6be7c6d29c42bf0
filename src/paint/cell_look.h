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

// The appearance of an object in the evaluation row, for windows, paper and web pages. rvCellText() and
// rvComputeFormatText() return its text.
struct CellAppearance {
    const RealFont* font = nullptr;  // null if the object has no text
    Color color = 0;                 // of the text, unless its format specifies another one
    Color borderColor = 0;
    std::optional<Color> background;  // unset if it is transparent
    int alignment = 0;                // 0 left, 1 right, 2 center, 3 justified
    BorderStyle border = BorderStyle::None;
    bool isRightToLeft = false;
    bool hasLeading = false;  // the line spacing includes the external leading of the font

    bool operator==(const CellAppearance&) const = default;

    // Returns whether the border uses borderColor. Lowered and raised borders have their own colors.
    bool hasBorderColor() const {
        return border == BorderStyle::ShadowBox || border == BorderStyle::Box ||
               border == BorderStyle::Underline;
    }
    // Returns the CSS property for the border color.
    std::u16string_view borderColorName() const {
        return border == BorderStyle::Underline ? u"border-bottom-color" : u"border-color";
    }

    int lineHeight() const { return font->metrics().height + font->metrics().externalLeading; }
    // Returns whether a second line fits into this height. Otherwise, the text is shown in one line, in the
    // middle.
    bool hasLines(int height) const { return height * 2 >= lineHeight() * 3; }
    int lineIn(int height) const {
        if (!hasLines(height)) return height;
        return hasLeading ? lineHeight() : font->metrics().height;
    }
};

CellAppearance cellAppearance(const RVInstance&, RVPaintContext&, const RVGob&);

// Returns the distance between text and the lines at the sides of its cell, in pixels. Grids have it
// everywhere, other cells only if they have a frame and are on the screen: printed text stays where its
// definition places it. withTextMargin shrinks the distance if the text needs the room.
int textMargin(const RVInstance&, BorderStyle, double zoom = 1);

// Returns the background color of an object, or nothing if it is transparent.
std::optional<Color> colorBehind(const RVInstance&, const RVBackground&);

}  // namespace rowvane
