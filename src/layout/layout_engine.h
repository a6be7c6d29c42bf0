#pragma once

#include <vector>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "layout/layout.h"
#include "layout/sliding_object.h"

namespace rowvane {

// Computes a layout in one pass. Each line of rows is placed exactly once, whatever its height, so the pass
// ends for any definition.
class RVLayoutEngine {
 public:
    RVLayoutEngine(RVInstance&, const LayoutRequest&, RVLayout& result);
    // Returns false if the rows changed during the pass. The result is invalid then.
    bool run();

 private:
    struct Group {
        std::int32_t firstRow, endRow;
        // The outermost group that begins with the first row; the number of levels if there is none.
        std::int32_t startLevel;
        std::int32_t endLevel;  // the outermost group that ends with the last row
    };
    struct Band {
        explicit Band(const RVBand* band) : band(band) {}
        const RVBand* band;
        RVSlidingObject::BandSize size;
    };

    // Returns whether the rows have changed, because a nested report asked the user for arguments, or an
    // event handler was called.
    bool rowsHaveMoved() const { return instance_.table && instance_.table->rowMoves != rowMoves_; }

    void placeFrame();
    void placeLabels();
    bool needsPageBreaks() const;
    void findCollapsedLevel(const Group&);
    void placeGroup(const Group&);
    void placeTrailers(std::int32_t row);
    bool goesOnHere(const LayoutLine&, std::int64_t headers, std::int64_t space);
    void placeAtPageEnd(Band& trailer, std::int32_t row);
    PagePlace placeBelow(std::int64_t distance) const;
    // Returns whether an element fits on the page. `distance` is the space between it and the elements placed
    // so far.
    bool fits(std::int64_t height, std::int64_t distance) const {
        return result_.page_.height <= 0 || pageY() + distance + height <= result_.page_.height;
    }

    std::int32_t lineHeight(const LayoutLine&, std::int64_t above);
    bool canReuseHeights() const;
    std::int32_t measuredBefore(std::int32_t row);
    void measure(Band&, std::int32_t row, std::int64_t above);
    std::int32_t currentHeight(RVBand&, std::int32_t row);
    void measureHeaders(std::int32_t row, std::int32_t startLevel, bool pageStarts);
    void measureTrailers(const Group* ending, std::int64_t above);
    static std::int64_t sumOf(const std::vector<Band>&);

    void add(const RVBand&, std::int32_t row, std::int32_t height);
    void addLines(std::int32_t row, std::int32_t count, std::int32_t height);
    void advance(std::int64_t height);
    void startPage(bool restartsNumber, std::int64_t needed);

    std::int32_t levels() const { return isLabels_ ? 0 : static_cast<std::int32_t>(instance_.groups.size()); }
    bool rowsAreHidden() const { return collapsedLevel_ < levels(); }
    std::int64_t pageY() const { return y_ - pageTop_; }

    RVInstance& instance_;
    const std::uint32_t rowMoves_;
    const LayoutRequest& request_;
    RVLayout& result_;
    RVPaintContext context_;
    RVSlidingObject objects_;

    bool isLabels_ = false, isTree_ = false, isRichText_ = false;
    std::int32_t width_ = 0;  // of the window or of a newspaper column
    std::int32_t rowsPerLine_ = 1;
    std::int32_t rowHeight_ = 0;  // as specified by the detail band, or the height of a label sheet
    std::int32_t labelsEnd_ = 0;  // the height of all labels on their sheet
    bool rowsVary_ = false;       // rows have different heights
    bool breaksPages_ = false;
    const RVLayout* previous_ = nullptr;  // the previous layout, if its heights are still valid
    std::size_t previousRun_ = 0;         // the index of the strip with the current row
    std::int64_t y_ = 0, pageTop_ = 0;
    std::vector<std::int32_t> nodes_;  // the first row of the current group at each level
    std::int32_t collapsedLevel_ =
        0;  // the outermost collapsed group level; the number of levels if there is none

    std::vector<Band> headers_, trailers_;  // above and below the current line
};

}  // namespace rowvane
