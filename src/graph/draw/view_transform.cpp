#include "graph/draw/view_transform.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace rowvane {

BGRViewTransform::BGRViewTransform(const Settings& settings)
    : isFlat_(false), scale_(0.8), center_(settings.center), halfDepth_(settings.depth / 2) {
    const double a = -settings.elevation * std::numbers::pi / 180;
    const double b = settings.rotation * std::numbers::pi / 180;
    sinA_ = std::sin(a);
    cosA_ = std::cos(a);
    sinB_ = std::sin(b);
    cosB_ = std::cos(b);
    const double twice = std::max(2 * settings.depth, 1.0);
    if (settings.fitsPlot) {
        // Compare the size of the rotated plot with the available room.
        const auto fit = [&](double size, double cosine, double sine) {
            const double turned =
                std::max(std::abs(cosine * size + sine * twice), std::abs(cosine * size - sine * twice));
            return turned <= size ? 1 : size / turned * 1.3;
        };
        scale_ = std::min({scale_, fit(settings.height, cosA_, sinA_), fit(settings.width, cosB_, sinB_)});
    }
    perspective_ = 2 * (settings.perspective > 0 ? settings.perspective * 0.04 : 1) / twice;
}

BGRViewTransform::Placed BGRViewTransform::place(double x, double y, double z) const {
    if (isFlat_) return {{x, y}, 0};
    const double left = (x - center_.x) * scale_, up = (center_.y - y) * scale_;
    const double back = (z - halfDepth_) * scale_;
    const double raised = up * cosA_ - back * sinA_, farther = up * sinA_ + back * cosA_;
    const double aside = left * cosB_ - farther * sinB_, depth = left * sinB_ + farther * cosB_;
    // Reduce the size of distant points, but never enlarge near ones.
    const double shrink = 1 / std::max(1.0, 1 + perspective_ * (depth + halfDepth_));
    return {
        {moved_.x + (center_.x + aside * shrink) * shown_, moved_.y + (center_.y - raised * shrink) * shown_},
        depth};
}

}  // namespace rowvane
