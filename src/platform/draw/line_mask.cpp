#include "platform/draw/line_mask.h"

#include <algorithm>
#include <cmath>

namespace rowvane {

LineMask::LineMask(const Rect& visible, double width)
    : visible_(visible),
      half_(static_cast<float>(width / 2)),
      cover_(static_cast<std::size_t>(visible.width()) * static_cast<std::size_t>(visible.height())),
      extents_(static_cast<std::size_t>(visible.height()), {visible.right, visible.left}) {}

void LineMask::add(PathPoint from, PathPoint to) {
    const double reach = half_ + 0.5;  // including the soft edge
    const double dx = to.x - from.x, dy = to.y - from.y, length = std::sqrt(dx * dx + dy * dy);
    if (!std::isfinite(length)) return;
    // Converts a coordinate to its pixel. No value is negative, so floor() isn't necessary.
    const auto within = [](double value, int least, int most) {
        return static_cast<int>(std::clamp<double>(value, least, most));
    };
    const double left = std::min(from.x, to.x) - reach, right = std::max(from.x, to.x) + reach;
    const int top = within(std::min(from.y, to.y) - reach, visible_.top, visible_.bottom);
    const int bottom = within(std::max(from.y, to.y) + reach + 1, visible_.top, visible_.bottom);
    const double perLength = length > 0 ? 1 / (length * length) : 0;
    const bool isLevel = std::abs(dy) < 1e-6;
    const double slope = isLevel ? 0 : dx / dy, beside = isLevel ? 0 : reach * length / std::abs(dy);
    for (int y = top; y < bottom; ++y) {
        const double down = y + 0.5 - from.y;
        double start = left, end = right;
        if (!isLevel) {
            const double middle = from.x + down * slope;
            start = std::max(start, middle - beside);
            end = std::min(end, middle + beside);
        }
        const int first = within(start, visible_.left, visible_.right);
        const int last = within(end + 1, visible_.left, visible_.right);
        if (first >= last) continue;
        Extent& extent = extents_[static_cast<std::size_t>(y - visible_.top)];
        extent = {std::min(extent.left, first), std::max(extent.right, last)};
        std::uint8_t* cover =
            &cover_[static_cast<std::size_t>(y - visible_.top) * static_cast<std::size_t>(visible_.width()) +
                    static_cast<std::size_t>(first - visible_.left)];
        const auto alongX = static_cast<float>(dx), alongY = static_cast<float>(dy);
        const auto fromY = static_cast<float>(down), fromX = static_cast<float>(first + 0.5 - from.x);
        const auto share = static_cast<float>(perLength);
        for (int i = 0; i < last - first; ++i) {
            const float x = fromX + static_cast<float>(i);
            const float at = std::clamp((x * alongX + fromY * alongY) * share, 0.0F, 1.0F);
            const float awayX = x - at * alongX, awayY = fromY - at * alongY;
            const float distance = std::sqrt(awayX * awayX + awayY * awayY);
            const float part = std::min(distance + 0.5F, half_) - std::max(distance - 0.5F, -half_);
            const auto covered = static_cast<std::uint8_t>(std::clamp(part, 0.0F, 1.0F) * 255 + 0.5F);
            cover[i] = std::max(cover[i], covered);
        }
    }
}

LineMask::Row LineMask::row(int y) const {
    const Extent& extent = extents_[static_cast<std::size_t>(y - visible_.top)];
    if (extent.left >= extent.right) return {visible_.left, {}};
    const std::size_t start =
        static_cast<std::size_t>(y - visible_.top) * static_cast<std::size_t>(visible_.width()) +
        static_cast<std::size_t>(extent.left - visible_.left);
    return {extent.left,
            std::span(cover_).subspan(start, static_cast<std::size_t>(extent.right - extent.left))};
}

}  // namespace rowvane
