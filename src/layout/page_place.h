#pragma once

#include <cstdint>

namespace rowvane {

// The position of a band on its page. It determines where objects are cut or moved to the next page.
struct PagePlace {
    std::int32_t height = 0;  // the height of the page; 0: no pages
    std::int32_t y = 0;       // the position on the page
    bool isBlankAbove = true;
    std::int32_t rounding = 0;  // the tolerance for rounding errors, see roundingOnPaper() in device_scale.h

    // Returns the position on the page for a height within the band.
    std::int32_t onPage(std::int64_t inBand) const {
        std::int64_t below = y + inBand;
        // Avoids a slow division, since most objects are on the first page.
        if (below < 0 || below >= height) below %= height;
        return static_cast<std::int32_t>(below < 0 ? below + height : below);
    }
    // Returns the end of this page, relative to the top of the band.
    std::int64_t pageEnd(std::int64_t inBand) const { return inBand + height - onPage(inBand); }
    bool cuts(std::int32_t top, std::int32_t bottom) const {
        return height > 0 && bottom > pageEnd(top) + rounding;
    }
    // For an object that ends at `bottom` and continues over several pages, returns its height on the last
    // one.
    std::int32_t onLastPage(std::int32_t bottom) const {
        return height > 0 && bottom > pageEnd(0) ? onPage(bottom - 1) + 1 : 0;
    }
};

}  // namespace rowvane
