#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "core/types.h"
#include "expr/page_layout.h"
#include "layout/label_sheet.h"
#include "layout/page_place.h"
#include "platform/draw/font.h"

namespace rowvane {

class RVInstance;
class RVLayout;

// Rows that others took the place of: as many as were there, as many as are there now.
struct ChangedRows {
    std::int32_t first = 0, before = 0, now = 0;
};

// What a report is laid out for. All lengths are in pixels of the scale that the instance has at that time.
struct LayoutRequest {
    enum class Medium : std::uint8_t { Window, Pages };

    Medium medium = Medium::Window;
    std::int32_t height = 0;       // of the window or of a page inside its margins; 0: there are no pages
    std::int32_t width = 0;        // the same; 0: whatever is needed
    std::int32_t rightMargin = 0;  // paper beside that, on which rows can still be read
    std::int32_t begin = 0;        // how much of the first page is taken already, in each of its columns
    bool isBlankAbove = true;      // but with nothing
    FontSource fonts = FontSource::Installed;  // with which autosized texts are measured

    // The layout before some rows changed, and nothing else: the others aren't measured again.
    const RVLayout* previous = nullptr;
    ChangedRows changed;
};

// What stands at a place between page header and footer: a run of rows, all equally high, or one band.
struct LayoutStrip {
    std::int64_t top = 0;
    std::int32_t row = 0;                  // the first of the rows; the row for which the band is shown
    std::int32_t height = 0;               // of each line of rows; of the band
    std::int32_t level = -1;               // of a group's band, from 0
    RVBandKind kind = RVBandKind::Detail;  // Detail, GroupHeader, GroupTrailer or Summary
};

// A line of rows side by side, usually one.
struct LayoutLine {
    std::int64_t top = 0;
    std::int32_t height = 0;
    std::int32_t firstRow = 0;
    std::int32_t rowCount = 1;
    LabelGrid labels;  // on which the rows stand

    std::int64_t bottom() const { return top + height; }
    std::int32_t lastRow() const { return firstRow + rowCount - 1; }
};

// Where the bands stand that are on every page, from its upper edge.
struct PageFrame {
    struct Span {
        std::int32_t top = 0, height = 0;
        std::int32_t bottom() const { return top + height; }
    };
    std::vector<Span> headers;  // in the order of the chain
    Span rows;                  // what is left for rows and group bands
    Span footer;
};

// A report laid out: one continuous strip of rows and bands, cut into pages of equal height, so that page p
// (from 0) shows what lies between p and p + 1 page heights. Painting, printing, scrolling and hit tests all
// read this. Nothing is kept for a single row while its neighbours are equally high, and every question is
// answered by a search, never by a walk. The instance has to outlive it.
class RVLayout : public RVPageLayout {
 public:
    bool isMade() const { return instance_ != nullptr; }
    const PageFrame& frame() const { return frame_; }
    // In the order from top to bottom, which is also that of the rows.
    std::span<const LayoutStrip> strips() const { return strips_; }
    std::int64_t height() const { return height_; }
    std::int32_t rowCount() const { return rowCount_; }
    std::int32_t rowsPerLine() const { return rowsPerLine_; }
    // How far crosstabs reach to the right: the only reports inside that don't end with their objects.
    std::int32_t crosstabsRight() const { return crosstabsRight_; }

    // None for a row that isn't laid out: while rows are coming there are more than the layout knows.
    std::optional<LayoutLine> line(std::int32_t row) const;
    // The line at y; beside a group's band the line to which it belongs; above and below everything the first
    // and the last. There have to be rows.
    LayoutLine lineAt(std::int64_t y) const;
    // The first strip that reaches below y: painting begins there and goes on while strips lie above the
    // lower edge. The number of strips when there is none.
    std::size_t stripAt(std::int64_t y) const;
    std::int64_t stripBottom(std::size_t strip) const;
    // The line of rows or the band that stands at y, or next below it.
    struct Part {
        std::int64_t top = 0, bottom = 0;
    };
    Part partAt(std::int64_t y) const;
    // The upper edge of the group headers directly above a row's line, or of the line itself.
    std::int64_t topWithHeaders(std::int32_t row) const;
    // A row's line with those headers, and with the trailers and the summary directly below it.
    Part partOfRow(std::int32_t row) const;

    // Each line of rows and each band that shows between two heights, from the top down:
    // work(const LayoutStrip&, row, top).
    template <typename Work>
    void forEachPart(std::int64_t begin, std::int64_t end, Work work) const {
        for (std::size_t i = stripAt(begin); i < strips_.size() && strips_[i].top < end; ++i) {
            const LayoutStrip& strip = strips_[i];
            if (strip.height <= 0) continue;
            const std::int64_t above = std::max<std::int64_t>(begin - strip.top, 0) / strip.height;
            const std::int64_t bottom = std::min(stripBottom(i), end);
            auto row = static_cast<std::int32_t>(strip.row + above * rowsPerLine_);
            for (std::int64_t top = strip.top + above * strip.height; top < bottom; top += strip.height) {
                work(strip, row, top);
                row += rowsPerLine_;
            }
        }
    }

    // What one page shows of the strip; 0 without pages.
    std::int32_t pageHeight() const { return frame_.rows.height; }
    std::int32_t pages() const;
    std::int32_t pageAt(std::int64_t y) const;  // from 0
    // Where a band begins on its page. None in windows, whose pages cut nothing.
    PagePlace placeAt(std::int64_t top) const { return placeAt(top, 0); }
    // Newspaper columns are pages here; so many stand side by side.
    std::int32_t columns() const { return columns_; }

    // For expressions; newspaper columns count as one page.
    int page(int row) const override;
    int absolutePage(int row) const override;
    int pageCount(int row) const override;
    std::optional<std::int32_t> rowHeight(int row) const override;
    int pageAcross() const override { return across_.page; }
    int pageCountAcross() const override { return across_.count; }

    // Which of the pages side by side is painted next, when the report is wider than the paper. From 1.
    struct Across {
        int page = 1, count = 1;
    };
    void turnAcross(Across across) { across_ = across; }

    // The page, from 0, for which expressions ask: a row may go on over several. None means that a row is on
    // the page where it begins. Answers what held before.
    std::optional<std::int32_t> turnTo(std::optional<std::int32_t> page) {
        return std::exchange(turnedTo_, page);
    }

    // In a report that this one is a part of, the numbers of the page being painted, and how many it has.
    struct Numbers {
        int page = 1, absolutePage = 1, count = 0;
    };
    void beginWith(Numbers numbers) { numbers_ = numbers; }

 private:
    friend class RVLayoutEngine;

    // `pageTop` is that of the page or of one before it.
    PagePlace placeAt(std::int64_t top, std::int64_t pageTop) const {
        PagePlace place = page_;
        if (place.height <= 0) return place;
        place.y = place.onPage(top - pageTop);
        place.isBlankAbove = place.y == 0 || top <= blankAbove_;
        return place;
    }
    LayoutLine lineOf(std::int32_t row) const;  // the row has to exist, also below
    std::int32_t pageOf(int row) const;
    std::int32_t sheetsOn(std::int32_t page) const;
    std::size_t runOf(std::int32_t row) const;
    std::int32_t runEnd(std::size_t strip) const;  // the first row behind the run
    LayoutLine lineInRun(std::size_t strip, std::int32_t line) const;

    const RVInstance* instance_ = nullptr;
    std::uint32_t scaleGeneration_ = 0;
    bool finished_ = false;
    PagePlace page_;               // the upper edge of any page that cuts something
    std::int64_t blankAbove_ = 0;  // down to there nothing stands on the first page
    PageFrame frame_;
    std::vector<LayoutStrip> strips_;
    std::vector<std::int32_t> numberRestarts_;  // the pages, from 0, that have the number 1; the first is one
    std::int64_t height_ = 0;
    std::int32_t rowCount_ = 0;
    std::int32_t rowsPerLine_ = 1;
    LabelGrid labels_;
    std::int32_t crosstabsRight_ = 0;
    std::int32_t columns_ = 1;  // newspaper columns on a sheet
    Across across_;
    std::optional<std::int32_t> turnedTo_;
    Numbers numbers_;
};

// As long as it lives, expressions ask for one page.
class PageTurn {
 public:
    PageTurn(RVLayout& layout, std::int32_t page) : layout_(layout), before_(layout.turnTo(page)) {}
    ~PageTurn() { layout_.turnTo(before_); }
    PageTurn(const PageTurn&) = delete;
    PageTurn& operator=(const PageTurn&) = delete;

 private:
    RVLayout& layout_;
    std::optional<std::int32_t> before_;
};

// How many newspaper columns stand side by side on paper so wide, and how wide each is. None is cut by the
// edge behind the margin.
struct NewspaperColumns {
    std::int32_t count = 1, width = 0;
};
NewspaperColumns newspaperColumns(const RVInstance&, std::int32_t paperWidth, std::int32_t rightMargin = 0);

// Lays a report out with the heights that its bands have now, those that autosize measured for each row.
// Never fails: a band higher than the page goes on over the next ones.
RVLayout layout(RVInstance&, const LayoutRequest&);

}  // namespace rowvane
