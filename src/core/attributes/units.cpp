/*
 * Converts lengths between the units of an instance and device pixels. Both directions select the
 * resolutions of the axis, convert by the unit and apply the zoom last, in 64-bit arithmetic that
 * is limited to a 32-bit result at the end. They round differently, so a length needn't survive
 * the way there and back: at 96 dpi, 5 thousandths of an inch become 0 pixels.
 */
#include "core/attributes/units.h"

#include <algorithm>

#include "core/instance.h"

namespace rowvane {

namespace {

// The resolutions of one axis in dots per inch. If `scaled` is set, pixels are converted by their
// ratio: with a 96 dpi screen and a 600 dpi device, 16 screen pixels are 100 device pixels.
// Otherwise, pixels stay unchanged and only the screen resolution counts.
struct Resolution {
    std::int64_t screen, device;
    bool scaled;

    std::int64_t pixelsPerInch() const { return scaled ? device : screen; }
    std::int64_t toDevice(std::int64_t pixels) const { return scaled ? device * pixels / screen : pixels; }
    std::int64_t toScreen(std::int64_t pixels) const { return scaled ? screen * pixels / device : pixels; }
};

Resolution resolution(const RVInstance& instance, Axis axis) {
    bool across = axis == Axis::Horizontal;
    return {across ? instance.screen.dpiX : instance.screen.dpiY,
            across ? instance.device.dpiX : instance.device.dpiY, instance.scalesForDevice};
}

// A report unit is 7/3072 inch horizontally (1/32 of a character), and 1/384 inch vertically.
struct ReportUnit {
    std::int64_t numerator, denominator;
};
constexpr ReportUnit reportUnit(Axis axis) {
    return axis == Axis::Horizontal ? ReportUnit{7, 3072} : ReportUnit{1, 384};
}

// Integer division truncates toward zero, so half of the divisor is first added in the direction
// of the sign: 7 / 2 returns 4, and -7 / 2 returns -4. The divisor must be positive.
std::int64_t divideRounded(std::int64_t value, std::int64_t divisor) {
    return (value + (value < 0 ? -divisor : divisor) / 2) / divisor;
}

// A positive length is rounded up, so that a line of 1 pixel doesn't vanish at 50 percent: (50 +
// 99) / 100 is 1. The percentage 0 means no zoom.
std::int64_t zoomed(std::int64_t pixels, std::int32_t percent) {
    if (percent == 0 || percent == 100) return pixels;
    std::int64_t product = pixels * percent;
    return product >= 0 ? (product + 99) / 100 : -((-product - 1) / 100);
}

std::int64_t unzoomed(std::int64_t value, std::int32_t percent) {
    return percent == 0 || percent == 100 ? value : value * 100 / percent;
}

std::int32_t narrowed(std::int64_t value) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(value, INT32_MIN, INT32_MAX));
}

// Limits a length, so that the sum of several lengths can't overflow.
std::int32_t limitedPixels(std::int64_t value) {
    // Seven lengths of this size still fit in a signed 32-bit integer.
    constexpr std::int64_t most = 1 << 28;
    return static_cast<std::int32_t>(std::clamp(value, -most, most));
}

}  // namespace

std::int32_t rvUnitsToPixels(const RVInstance& instance, Axis axis, std::int32_t length) {
    const Resolution scale = resolution(instance, axis);
    std::int64_t pixels = length;
    switch (instance.units) {
        case RVUnits::Pixels:
            pixels = scale.toDevice(length);
            break;
        case RVUnits::ThousandthInch:
            // The 499 rounds a positive length to the nearest pixel, and exact halves down: at 96
            // dpi, 100 units are (9600 + 499) / 1000 = 10 pixels. The 1269 below does the same for
            // 2540 units per inch.
            pixels = (scale.pixelsPerInch() * length + 499) / 1000;
            break;
        case RVUnits::ThousandthCentimetre:
            pixels = (scale.pixelsPerInch() * length + 1269) / 2540;
            break;
        case RVUnits::ReportUnits: {
            auto [numerator, denominator] = reportUnit(axis);
            // The length is rounded to whole screen pixels before it is scaled, so the device
            // follows the steps of the screen. At 96 dpi, 32 horizontal units are 7 * 96 * 32 /
            // 3072 = 7 pixels.
            pixels = scale.toDevice(divideRounded(numerator * scale.screen * length, denominator));
            break;
        }
    }
    return limitedPixels(zoomed(pixels, instance.zoom));
}

std::int32_t rvPixelsToUnits(const RVInstance& instance, Axis axis, std::int32_t pixels) {
    const Resolution scale = resolution(instance, axis);
    std::int64_t length = pixels;
    switch (instance.units) {
        case RVUnits::Pixels:
            length = scale.toScreen(pixels);
            break;
        case RVUnits::ThousandthInch:
            // The result is truncated, unlike in the other direction: 10 pixels at 96 dpi are 104
            // units.
            length = std::int64_t{1000} * pixels / scale.pixelsPerInch();
            break;
        case RVUnits::ThousandthCentimetre:
            length = std::int64_t{2540} * pixels / scale.pixelsPerInch();
            break;
        case RVUnits::ReportUnits: {
            auto [numerator, denominator] = reportUnit(axis);
            length = scale.toScreen(divideRounded(denominator * pixels, numerator * scale.screen));
            break;
        }
    }
    return narrowed(unzoomed(length, instance.zoom));
}

}  // namespace rowvane
