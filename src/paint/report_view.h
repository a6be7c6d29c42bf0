#pragma once

#include <cstdint>
#include <optional>

#include "core/instance.h"
#include "layout/layout.h"
#include "paint/animated_picture.h"
#include "paint/cell_selection.h"
#include "paint/picture_cache.h"
#include "platform/draw/geometry.h"
#include "platform/draw/system_table.h"

namespace rowvane {

class RVColumnGob;

// A part of the window that scrolls horizontally by itself. A split window has two panes side by side, any
// other only the left one.
enum class Pane : std::uint8_t { Left, Right };

// The mark of the current row.
struct RowFocusIndicator {
    enum class Kind : std::uint8_t { None, Rectangle, Picture };
    Kind kind = Kind::None;
    Image picture;
    Point offset;  // of the picture, from the corner of the row
};

// The button or other clickable item under the mouse, which is highlighted.
struct HotItem {
    const RVGob* object = nullptr;  // only compared, because the object may be deleted
    std::int32_t row = -1;
    Pane pane = Pane::Left;
    int button = -1;  // the index of a radio button, otherwise -1
    Rect place;
    bool operator==(const HotItem&) const = default;
};

// The part of a report that a window or page shows. It consists of the layout, and the data to convert its
// positions to pixels of the window.
struct ReportView {
    explicit ReportView(RVInstance& instance) : instance(instance) {}

    // Lays out the rows for the current size, and finds the visible ones.
    void layOut(FontSource = FontSource::Installed);
    // Updates the layout after only some rows have changed. This is faster if the height of rows is
    // automatic.
    void layOutAgain(ChangedRows, FontSource = FontSource::Installed);
    void show(RVLayout);

    // Returns the positions of the bands that don't scroll, and the area of the rows.
    const PageFrame& frame() const { return ownFrame ? *ownFrame : layout.frame(); }

    RVInstance& instance;
    RVLayout layout;
    std::optional<PageFrame> ownFrame;  // for a part of a nested report on a page

    Size size;
    Point origin;  // of the report in the window: page margins, or the position in the surrounding report
    std::int64_t scrollY = 0;           // the position in the layout at the upper edge of the rows
    int scrollX = 0, rightScrollX = 0;  // the position in the report at the left edge of each pane
    bool hasScrolledAcross = false;     // the user or the host program has chosen scrollX
    int splitX = 0;                     // the left edge of the split bar, or 0 if the window isn't split
    Pane editedPane = Pane::Left;       // the pane in which the user edits the current cell
    int fieldHeight = 0;                // the height of the editor if it is higher than its cell, otherwise 0

    PictureCache pictures;
    std::vector<RVAnimatedPicture> animations;
    RVCellSelection selectedCells;
    RowFocusIndicator rowFocusIndicator;
    const RVGob* pressedButton = nullptr;  // while the mouse button is held down on it
    std::int32_t pressedRow = -1;
    HotItem hot;
};

inline constexpr int splitBarWidth = GetSystemMetrics(SM_CXFRAME) * 5 / 4;

// Convert a position in the report to pixels of the window. In bands that scroll with the rows, y is a
// position in the layout. In all others, y is relative to the band.
int rvLayoutToWindowX(const ReportView&, Pane, int x);
int rvBandToWindowY(const ReportView&, const RVBand&, std::int64_t y);
// Returns the position of a band on its page. Bands that don't scroll with the rows aren't limited by pages.
PagePlace placeOnPage(const ReportView&, const RVBand&, std::int64_t top);
// Returns the position in the layout for a y coordinate of the window.
std::int64_t layoutY(const ReportView&, int windowY);
// Returns the pane at an x coordinate of the window.
Pane paneAt(const ReportView&, int windowX);
// Returns the area of a pane in the window.
Rect paneArea(const ReportView&, Pane);

// Finds the visible rows and stores their range in the table. The last one is completely visible, unless it
// is the only one. Must be called after each change of scrollY.
void rvVisibleRowsCompute(ReportView&);

// Returns the rectangle of a row over the full width of the window, or nothing if the row isn't visible. The
// row after the last visible one also has a rectangle, because a part of it may be visible.
std::optional<Rect> rvRowRect(const ReportView&, std::int32_t row);
// Returns the rectangle of an object in a row, or nothing if it isn't visible.
std::optional<Rect> rvObjectRowRect(const ReportView&, const RVGob&, std::int32_t row, Pane = Pane::Left);
// Returns the rectangle of an object even if the row isn't visible. Hidden objects have the position that the
// definition specifies.
Rect rvGobRect(const ReportView&, const RVGob&, std::int32_t row, Pane = Pane::Left);
// Returns the part of a cell where it can be edited: within its pane, and not covered by objects in the
// foreground. Returns nothing if no part remains.
std::optional<Rect> rvColumnCellRect(const ReportView&, const RVGob&, std::int32_t row, Pane = Pane::Left);

// Returns the width of the report in pixels, including its crosstabs.
int reportWidth(const ReportView&);
// Returns the number of sheets side by side that the report needs. Labels and newspaper columns need one.
int rvPrintGetPageColumns(const ReportView&);

}  // namespace rowvane
