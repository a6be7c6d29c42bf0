#pragma once

#include <cstdint>

namespace rowvane {

// Where a band begins on a page: what can't be cut goes by this, and the reports inside.
struct PagePlace {
    std::int32_t height = 0;  // of the page; 0: there are no pages
    std::int32_t y = 0;       // on the page
    bool isBlankAbove = true;
    std::int32_t rounding = 0;  // lengths are rounded one by one: so much too high is no higher

    // Where a height of the band lies on its page.
    std::int32_t onPage(std::int64_t inBand) const {
        std::int64_t below = y + inBand;
        if (below < 0 || below >= height) below %= height;  // takes long, and most things are on one page
        return static_cast<std::int32_t>(below < 0 ? below + height : below);
    }
    // The end of that page, counted from the band's upper edge.
    std::int64_t pageEnd(std::int64_t inBand) const { return inBand + height - onPage(inBand); }
    bool cuts(std::int32_t top, std::int32_t bottom) const {
        return height > 0 && bottom > pageEnd(top) + rounding;
    }
    // How much of something that ends there lies on the last of several pages.
    std::int32_t onLastPage(std::int32_t bottom) const {
        return height > 0 && bottom > pageEnd(0) ? onPage(bottom - 1) + 1 : 0;
    }
};

}  // namespace rowvane
