#pragma once

#include <algorithm>
#include <cstdint>

#include "platform/draw/image.h"

namespace rowvane {

// Draws a pixel over an opaque one, and returns the result.
inline std::uint32_t blend(std::uint32_t below, std::uint32_t above) {
    const std::uint32_t opacity = above >> 24;
    if (opacity == 255) return above;
    if (opacity == 0) return below;
    // Calculate two color channels at a time, with enough bits for each product. The result is exactly the
    // rounded division by 255.
    const auto mix = [&](std::uint32_t lower, std::uint32_t upper) {
        const std::uint32_t sum = lower * (255 - opacity) + upper * opacity + 0x800080;
        return (sum + (sum >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
    };
    return 0xFF000000 | mix(below & 0xFF00FF, above & 0xFF00FF) |
           mix(below >> 8 & 0xFF, above >> 8 & 0xFF) << 8;
}

// Scales a part of a picture. When it is enlarged, each pixel becomes a rectangle; when it is reduced,
// adjacent pixels are averaged. The area outside the picture is transparent.
class ImageSampler {
 public:
    ImageSampler(const Image& image, const Rect& source, Size size)
        : image_(image),
          source_(source),
          size_(size),
          sourceWidth_(std::int64_t{source.right} - source.left),
          sourceHeight_(std::int64_t{source.bottom} - source.top),
          sameSize_(sourceWidth_ == size.width && sourceHeight_ == size.height) {}

    bool isEmpty() const {
        return size_.width <= 0 || size_.height <= 0 || sourceWidth_ <= 0 || sourceHeight_ <= 0 ||
               image_.width <= 0 || image_.height <= 0;
    }

    std::uint32_t at(int x, int y) const {
        if (sameSize_) return pixel(std::int64_t{source_.left} + x, std::int64_t{source_.top} + y);
        const Range columns = range(x, source_.left, sourceWidth_, size_.width, image_.width);
        const Range rows = range(y, source_.top, sourceHeight_, size_.height, image_.height);
        if (columns.end - columns.start == 1 && rows.end - rows.start == 1) {
            return pixel(columns.start, rows.start);
        }
        return mixed(columns, rows);
    }

 private:
    struct Range {
        std::int64_t start;
        std::int64_t end;
    };
    static Range range(std::int64_t position, int start, std::int64_t length, std::int64_t size, int limit) {
        const std::int64_t middle = start + (2 * position + 1) * length / (2 * size);
        if (length <= size) return {middle, middle + 1};
        const std::int64_t from = start + position * length / size;
        const std::int64_t to = std::max(from + 1, start + (position + 1) * length / size);
        return {std::clamp<std::int64_t>(from, 0, limit), std::clamp<std::int64_t>(to, 0, limit)};
    }

    std::uint32_t pixel(std::int64_t x, std::int64_t y) const {
        if (x < 0 || y < 0 || x >= image_.width || y >= image_.height) return 0;
        return image_.at(static_cast<int>(x), static_cast<int>(y));
    }

    std::uint32_t mixed(const Range& columns, const Range& rows) const {
        std::uint64_t opacity = 0, red = 0, green = 0, blue = 0, count = 0;
        for (std::int64_t y = rows.start; y < rows.end; ++y) {
            for (std::int64_t x = columns.start; x < columns.end; ++x) {
                const std::uint32_t one = pixel(x, y);
                const std::uint32_t weight = one >> 24;
                opacity += weight;
                red += (one >> 16 & 255) * weight;
                green += (one >> 8 & 255) * weight;
                blue += (one & 255) * weight;
                ++count;
            }
        }
        if (!opacity) return 0;
        const auto share = [&](std::uint64_t sum) {
            return static_cast<std::uint32_t>((sum + opacity / 2) / opacity);
        };
        const auto cover = static_cast<std::uint32_t>((opacity + count / 2) / count);
        return cover << 24 | share(red) << 16 | share(green) << 8 | share(blue);
    }

    const Image& image_;
    Rect source_;
    Size size_;
    std::int64_t sourceWidth_;
    std::int64_t sourceHeight_;
    bool sameSize_;
};

}  // namespace rowvane
