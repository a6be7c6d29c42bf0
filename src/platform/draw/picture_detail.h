#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "platform/draw/geometry.h"

namespace rowvane {

// How much detail of a picture a canvas can show. More pixels would only occupy memory.
struct PictureDetail {
    double scale = 1;         // useful pixels for each pixel of the drawing, in each direction
    bool isOnPaper = false;   // line art and bar codes must keep their sharp edges
    bool copiesJpeg = false;  // the document contains JPEG files unchanged

    // Returns the size to which a picture can be reduced. `full` is the size in its file, and `drawn` is the
    // size in which it is drawn, or 0 if that is unknown.
    Size usefulSize(Size full, Size drawn) const {
        if (drawn.width <= 0 || drawn.height <= 0) return full;
        const auto useful = [this](int drawn, int full) {
            return static_cast<int>(std::clamp(std::round(drawn * scale), 1.0, double(full)));
        };
        const Size size{useful(drawn.width, full.width), useful(drawn.height, full.height)};
        if (!isOnPaper) return size;
        // Line art would get blurred edges, so only reduce pictures that are large and finer than the paper.
        constexpr std::int64_t largeLineArt = 1 << 22;
        const bool isMuchFiner = full.width / 2 >= size.width && full.height / 2 >= size.height;
        return isMuchFiner && std::int64_t{full.width} * full.height > largeLineArt ? size : full;
    }
};

}  // namespace rowvane
