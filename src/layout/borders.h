#pragma once

#include "platform/draw/canvas.h"

namespace rowvane {

class RVInstance;

// The values of the attribute "border". Borders are drawn around the rectangle of an object.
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

// Returns the zoom as a factor: 1.5 for 150 percent.
double rvZoomFactor(const RVInstance&);
// Returns a scaled length, but at least 1, so that thin lines remain visible.
inline int rvScaleAtLeastOne(int value, double factor) {
    return value * factor <= 1 ? 1 : static_cast<int>(value * factor);
}

// Measures and draws borders. Uses the scale that the instance has when the object is created.
class RVPaintAccentHelper {
 public:
    explicit RVPaintAccentHelper(const RVInstance&);

    struct Insets {
        int left = 0, top = 0, right = 0, bottom = 0;
    };
    Insets GetBorderInsets(BorderStyle) const;
    // Returns the rectangle including its border.
    Rect GetBorderRect(BorderStyle, const Rect&) const;

    struct Look {
        Color color = 0;          // the color of a box
        bool isGroupBox = false;  // group boxes have etched frames
    };
    void DrawBorder(Canvas&, BorderStyle, const Rect&, const Look&) const;

    double factorX() const { return factorX_; }
    double factorY() const { return factorY_; }

 private:
    void drawBevel(Canvas&, BorderStyle, const Rect&, bool isGroupBox) const;

    double factorX_, factorY_;
};

}  // namespace rowvane
