#pragma once

#include "platform/draw/canvas.h"

namespace rowvane {

class RVInstance;

// What the attribute "border" of an object chooses. All stand around its rectangle.
enum class BorderStyle : int {
    None,
    ShadowBox,
    Box,
    Resize,
    Underline,
    Lowered,
    Raised,
    ButtonUp,
    ButtonDown,
};

// How much larger than on an unzoomed screen pixels are drawn.
double rvZoomFactor(const RVInstance&);
inline int rvScaleAtLeastOne(int value, double factor) {
    return value * factor <= 1 ? 1 : static_cast<int>(value * factor);
}

// Measures and draws borders at the scale that the instance has when this is made.
class RVPaintAccentHelper {
 public:
    explicit RVPaintAccentHelper(const RVInstance&);

    struct Insets {
        int left = 0, top = 0, right = 0, bottom = 0;
    };
    Insets GetBorderInsets(BorderStyle) const;
    // The rectangle with its border.
    Rect GetBorderRect(BorderStyle, const Rect&) const;

    struct Look {
        Color color = 0;          // of a box
        bool isGroupBox = false;  // whose bevels look like a groove
    };
    void DrawBorder(Canvas&, BorderStyle, const Rect&, const Look&) const;

    double factorX() const { return factorX_; }
    double factorY() const { return factorY_; }

 private:
    void drawBevel(Canvas&, BorderStyle, const Rect&, bool isGroupBox) const;

    double factorX_, factorY_;
};

}  // namespace rowvane
