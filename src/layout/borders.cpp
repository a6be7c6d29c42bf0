#include "layout/borders.h"

#include <algorithm>
#include <cstdlib>

#include "core/instance.h"
#include "platform/draw/system_table.h"

namespace rowvane {

namespace {

constexpr Color black = 0;

Rect grown(const Rect& rect, int by) {
    return {rect.left - by, rect.top - by, rect.right + by, rect.bottom + by};
}

void fill(Canvas& canvas, const Rect& rect, Color color) {
    if (!rect.isEmpty()) canvas.fillRect(rect, {.color = color});
}

// Draws a frame along the inside of a rectangle. Where the colors meet, the upper left one covers the other.
void drawRing(Canvas& canvas, const Rect& box, int width, Color upperLeft, Color lowerRight) {
    fill(canvas, {box.left + width, box.bottom - width, box.right, box.bottom}, lowerRight);
    fill(canvas, {box.right - width, box.top + width, box.right, box.bottom - width}, lowerRight);
    fill(canvas, {box.left, box.top + width, box.left + width, box.bottom}, upperLeft);
    fill(canvas, {box.left, box.top, box.right, box.top + width}, upperLeft);
}

// Returns the color of one ring in a gradient.
Color blend(Color from, Color to, int ring, int rings) {
    if (from == to) return from;
    Color result = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        int first = static_cast<int>(from >> shift & 255);
        int difference = static_cast<int>(to >> shift & 255) - first;
        int value = first + difference / 2;
        if (rings > 1) {
            auto step = std::div(difference, rings - 1);
            value = first + ring * step.quot + std::clamp(step.rem, -ring, ring);
        }
        result |= static_cast<Color>(value) << shift;
    }
    return result;
}

struct Bevel {
    SystemColor upperLeftOuter, upperLeftInner, lowerRightOuter, lowerRightInner;
};
constexpr Bevel bevels[] = {
    {COLOR_3DSHADOW, COLOR_3DLIGHT, COLOR_3DSHADOW, COLOR_3DHILIGHT},    // Lowered
    {COLOR_3DSHADOW, COLOR_3DHILIGHT, COLOR_3DSHADOW, COLOR_3DLIGHT},    // Raised
    {COLOR_3DHILIGHT, COLOR_3DLIGHT, COLOR_3DDKSHADOW, COLOR_3DSHADOW},  // ButtonUp
    {COLOR_3DSHADOW, COLOR_3DLIGHT, COLOR_3DSHADOW, COLOR_3DLIGHT},      // ButtonDown
};
constexpr Bevel groupBoxBevels[] = {
    {COLOR_3DSHADOW, COLOR_3DHILIGHT, COLOR_3DHILIGHT, COLOR_3DSHADOW},  // Lowered
    {COLOR_3DHILIGHT, COLOR_3DSHADOW, COLOR_3DSHADOW, COLOR_3DHILIGHT},  // Raised
};

double percent(std::int32_t zoom) {
    return zoom == 0 ? 1 : zoom / 100.0;
}

}  // namespace

double rvZoomFactor(const RVInstance& instance) {
    return percent(instance.zoom);
}

RVPaintAccentHelper::RVPaintAccentHelper(const RVInstance& instance)
    : factorX_(rvZoomFactor(instance)), factorY_(factorX_) {
    if (!instance.scalesForDevice) return;
    factorX_ *= static_cast<double>(instance.device.dpiX) / instance.screen.dpiX;
    factorY_ *= static_cast<double>(instance.device.dpiY) / instance.screen.dpiY;
}

RVPaintAccentHelper::Insets RVPaintAccentHelper::GetBorderInsets(BorderStyle style) const {
    auto even = [&](int across, int down) {
        int inset = std::min(rvScaleAtLeastOne(across, factorX_), rvScaleAtLeastOne(down, factorY_));
        return Insets{inset, inset, inset, inset};
    };
    switch (style) {
        case BorderStyle::ShadowBox:
            return {1, 1, rvScaleAtLeastOne(4, factorX_), rvScaleAtLeastOne(4, factorY_)};
        case BorderStyle::Box:
            return {1, 1, 1, 1};
        case BorderStyle::Resize:
            return even(GetSystemMetrics(SM_CXFRAME), GetSystemMetrics(SM_CYFRAME));
        case BorderStyle::Underline:
            return {0, 0, 0, 1};
        case BorderStyle::Lowered:
        case BorderStyle::Raised:
        case BorderStyle::ButtonUp:
        case BorderStyle::ButtonDown:
            return even(2, 2);
        default:
            return {};
    }
}

Rect RVPaintAccentHelper::GetBorderRect(BorderStyle style, const Rect& rect) const {
    if (style == BorderStyle::None) return rect;
    Insets insets = GetBorderInsets(style);
    return {rect.left - insets.left, rect.top - insets.top, rect.right + insets.right,
            rect.bottom + insets.bottom};
}

void RVPaintAccentHelper::DrawBorder(Canvas& canvas, BorderStyle style, const Rect& rect,
                                     const Look& look) const {
    if (rect.isEmpty()) return;
    const Rect outer = GetBorderRect(style, rect);
    const Rect frame = grown(rect, 1);
    switch (style) {
        case BorderStyle::ShadowBox: {
            int across = outer.right - rect.right, down = outer.bottom - rect.bottom;
            Color shadow = GetSysColor(COLOR_3DSHADOW);
            fill(canvas, {frame.right, frame.top + down, outer.right, outer.bottom}, shadow);
            fill(canvas, {frame.left + across, frame.bottom, frame.right, outer.bottom}, shadow);
            // Drawn last, because at the end of a page the frame can cover the shadow.
            drawRing(canvas, frame, 1, black, black);
            break;
        }
        case BorderStyle::Box:
            drawRing(canvas, frame, 1, look.color, look.color);
            break;
        case BorderStyle::Resize: {
            int width = rect.left - outer.left, ring = std::max(width / GetSystemMetrics(SM_CXFRAME), 1);
            Color face = GetSysColor(COLOR_ACTIVEBORDER), light = GetSysColor(COLOR_3DLIGHT);
            drawRing(canvas, outer, ring, light, GetSysColor(COLOR_3DDKSHADOW));
            if (width > ring)
                drawRing(canvas, grown(outer, -ring), ring, GetSysColor(COLOR_3DHILIGHT),
                         GetSysColor(COLOR_3DSHADOW));
            if (width > 3 * ring) drawRing(canvas, grown(outer, -2 * ring), width - 3 * ring, face, face);
            if (width > 2 * ring) drawRing(canvas, grown(rect, ring), ring, light, light);
            break;
        }
        case BorderStyle::Underline:
            fill(canvas, {rect.left, rect.bottom, rect.right, rect.bottom + 1}, black);
            break;
        case BorderStyle::Lowered:
        case BorderStyle::Raised:
        case BorderStyle::ButtonUp:
        case BorderStyle::ButtonDown:
            drawBevel(canvas, style, rect, look.isGroupBox);
            break;
        default:
            break;
    }
}

void RVPaintAccentHelper::drawBevel(Canvas& canvas, BorderStyle style, const Rect& rect,
                                    bool isGroupBox) const {
    const int width = GetBorderInsets(style).left;
    const int factor = static_cast<int>(std::min(factorX_, factorY_));
    const int ring = factor >= 3 ? (factor + 1) / 2 : 1;
    const int rings = std::max(width / ring, 1);
    const auto index = static_cast<std::size_t>(style) - static_cast<std::size_t>(BorderStyle::Lowered);
    const Bevel& bevel =
        isGroupBox && index < std::size(groupBoxBevels) ? groupBoxBevels[index] : bevels[index];
    for (int i = 0; i < rings; ++i) {
        // The innermost ring has the remaining width.
        int ringWidth = i + 1 < rings ? ring : width - i * ring;
        auto color = [&](SystemColor outer, SystemColor inner) {
            return blend(GetSysColor(outer), GetSysColor(inner), i, rings);
        };
        drawRing(canvas, grown(rect, width - i * ring), ringWidth,
                 color(bevel.upperLeftOuter, bevel.upperLeftInner),
                 color(bevel.lowerRightOuter, bevel.lowerRightInner));
    }
}

}  // namespace rowvane
