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

// A split window shows the report in two panes side by side, each scrolled by itself. Without a split there
// is only the left one.
enum class Pane : std::uint8_t { Left, Right };

// What marks the current row.
struct RowFocusIndicator {
    enum class Kind : std::uint8_t { None, Rectangle, Picture };
    Kind kind = Kind::None;
    Image picture;
    Point offset;  // of the picture from the row's corner
};

// What people could use where the mouse is: it lights up.
struct HotItem {
    const RVGob* object = nullptr;  // only compared: it may go
    std::int32_t row = -1;
    Pane pane = Pane::Left;
    int button = -1;  // of several in a cell
    Rect place;
    bool operator==(const HotItem&) const = default;
};

// A window, or a page, that shows a part of a laid-out report: the layout, and how it maps to window pixels.
struct ReportView {
    explicit ReportView(RVInstance& instance) : instance(instance) {}

    // Lays the rows out for a window of the present size and finds those that it shows.
    void layOut(FontSource = FontSource::Installed);
    // The same after a change of some rows only, which is faster where rows are measured.
    void layOutAgain(ChangedRows, FontSource = FontSource::Installed);
    void show(RVLayout);

    // Where the bands stand that don't scroll, and the area of the rows.
    const PageFrame& frame() const { return ownFrame ? *ownFrame : layout.frame(); }

    RVInstance& instance;
    RVLayout layout;
    std::optional<PageFrame> ownFrame;  // of a report that ends or begins within a page

    Size size;
    Point origin;              // of the report in the window: the margins of a page, the place in a parent
    std::int64_t scrollY = 0;  // how much of the layout lies above the rows' area
    int scrollX = 0, rightScrollX = 0;  // what lies to the left of each pane
    bool hasScrolledAcross = false;     // the user or the host program has chosen scrollX
    int splitX = 0;                     // the left edge of the split bar; 0: not split
    Pane editedPane = Pane::Left;       // in which people are in the current cell
    int fieldHeight = 0;                // of the field there, where its text has outgrown the cell

    PictureCache pictures;
    std::vector<RVAnimatedPicture> animations;
    RVCellSelection selectedCells;
    RowFocusIndicator rowFocusIndicator;
    const RVGob* pressedButton = nullptr;  // while the mouse holds it down
    std::int32_t pressedRow = -1;
    HotItem hot;
};

inline constexpr int splitBarWidth = GetSystemMetrics(SM_CXFRAME) * 5 / 4;

// Window pixels of a place in the report. In the bands that scroll with the rows y counts from the top of the
// layout, in all others from the top of the band.
int rvLayoutToWindowX(const ReportView&, Pane, int x);
int rvBandToWindowY(const ReportView&, const RVBand&, std::int64_t y);
// Where a band stands on its page; those that don't scroll with the rows end at none.
PagePlace placeOnPage(const ReportView&, const RVBand&, std::int64_t top);
// The y of the layout at a window's y in the area of the rows.
std::int64_t layoutY(const ReportView&, int windowY);
// The pane at a window's x.
Pane paneAt(const ReportView&, int windowX);
// Where a pane shows the report.
Rect paneArea(const ReportView&, Pane);

// Finds the rows that can be seen, the last one whole unless it is the only one, notes them in the table and
// sums them up anew where expressions ask for it. Belongs to every change of scrollY.
void rvVisibleRowsCompute(ReportView&);

// The rectangle of a row's line over the whole width. None for a row that can't be seen; a part of the row
// behind the last visible one may be seen.
std::optional<Rect> rvRowRect(const ReportView&, std::int32_t row);
// An object of any band on a row.
std::optional<Rect> rvObjectRowRect(const ReportView&, const RVGob&, std::int32_t row, Pane = Pane::Left);
// The same for rows that can't be seen. Hidden objects are where the definition has them.
Rect rvGobRect(const ReportView&, const RVGob&, std::int32_t row, Pane = Pane::Left);
// The part of a cell where it can be edited: inside its pane and beside what the foreground covers. None when
// nothing is left of it.
std::optional<Rect> rvColumnCellRect(const ReportView&, const RVGob&, std::int32_t row, Pane = Pane::Left);

// In pixels, with the crosstabs inside.
int reportWidth(const ReportView&);
// On how many pages side by side the report has room: one for labels and newspaper columns.
int rvPrintGetPageColumns(const ReportView&);

}  // namespace rowvane
