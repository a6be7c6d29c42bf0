#include <algorithm>
#include <cmath>

#include "core/attributes/colors.h"
#include "core/band.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "layout/report_root.h"
#include "paint/painter.h"

// Draws the lines between the rows and columns of a grid.

namespace rowvane {

bool RVPainter::showsGridLines() const {
    return hasGridLines(instance_, isOnScreen() ? GridLinesOn::Screen : GridLinesOn::Pages);
}

// Returns a color that is visible on the color of the rows.
Color RVPainter::gridLineColor() const {
    if (instance_.printRun.active) return 0;
    const Color face = GetSysColor(COLOR_BTNFACE);
    return rowColor() == face ? GetSysColor(COLOR_BTNSHADOW) : face;
}

std::vector<RVPainter::GridColumn> RVPainter::shownGridColumns() const {
    std::vector<GridColumn> columns;
    const auto* root = dynamic_cast<const RVReportRoot*>(instance_.root.get());
    if (!root) return columns;
    const int origin = rvLayoutToWindowX(view_, pane_, 0);
    for (const RVGridColumnOrder::Column& column : root->gridColumns.columns()) {
        const int left = origin + column.key->x(instance_), width = column.key->width(instance_);
        if (width > 0 && (!column.key->visible || number(column.key->visible) != 0))
            columns.push_back({column.key, left, left + width});
    }
    return columns;
}

// Returns whether a vertical line would cross a title that extends over several columns.
bool RVPainter::crossesTitle(std::size_t header, int x, int thickness) const {
    const int origin = rvLayoutToWindowX(view_, pane_, 0);
    return std::ranges::any_of(instance_.headers[header]->objects(), [&](const auto& object) {
        const int begin = origin + object->x(instance_), end = begin + object->width(instance_);
        return object->kind() == RVGobKind::Text && begin < x && x + thickness < end;
    });
}

void RVPainter::paintGridLines() {
    if (!instance_.table || !showsGridLines()) return;
    const AtRow at(instance_, std::max(instance_.table->firstVisibleRow, 0));
    const std::vector<GridColumn> columns = shownGridColumns();
    if (columns.empty()) return;
    const int origin = rvLayoutToWindowX(view_, pane_, 0);

    const Rect pane = paneArea(view_, pane_);
    constexpr double printedWidth = 0.4;  // in screen pixels, which is 0.3 points
    const int thickness = isOnScreen()
                              ? rvScaleAtLeastOne(1, borders_.factorX())
                              : std::max(static_cast<int>(std::lround(printedWidth * borders_.factorX())), 1);
    const int left = std::max(origin, pane.left);
    // A nested crosstab can continue on the next sheet.
    const int edge = isOnScreen() ? pane.right : update_.right;
    int right = left;  // the right edge of the last column that begins in this pane
    for (const GridColumn& column : columns)
        if (column.left < edge) right = std::min(column.right + thickness, edge);
    const Brush brush{.color = gridLineColor()};
    CanvasState state(canvas_);
    canvas_.clip(intersect(update_, pane));
    auto across = [&](int from, int to, int bottom) {
        if (from < to) canvas_.fillRect({from, bottom - thickness, to, bottom}, brush);
    };

    const Rect rows = paneRows();
    const bool isFramed = !isOnScreen() || instance_.parent;
    int bottom = rows.top + 1;
    across(left, right, bottom);  // below the headers
    const auto& headers = view_.frame().headers;
    for (std::size_t i = isFramed ? 0 : 1; i < headers.size(); ++i)
        across(left, right, view_.origin.y + headers[i].top + (i == 0 ? thickness : 0));

    const std::int64_t begin = view_.scrollY, end = begin + view_.frame().rows.height;
    view_.layout.forEachPart(begin, end, [&](const LayoutStrip& strip, std::int32_t row, std::int64_t top) {
        bottom = std::min(rvBandToWindowY(view_, *instance_.detail, top + strip.height), rows.bottom);
        // If the next row omits a repeated value, draw no line between the two rows in this column.
        const bool isWhole =
            repeated_.isEmpty() || strip.kind != RVBandKind::Detail || row + 1 >= instance_.table->rowCount();
        if (isWhole) return across(left, right, bottom);
        hideRepeatedValues(row + 1, false);
        const int gap = columns.front().left - origin;
        for (const GridColumn& column : columns)
            if (!column.key->suppressed)
                across(std::max(column.left - gap, left), std::min(column.right, right), bottom);
    });

    const int top = view_.origin.y + (headers.empty() ? 0 : headers.front().top);
    auto down = [&](int x) {
        int from = top;
        for (std::size_t i = 0; i + 1 < headers.size(); ++i) {
            if (!crossesTitle(i, x, thickness)) continue;
            canvas_.fillRect({x, from, x + thickness, view_.origin.y + headers[i].top}, brush);
            from = view_.origin.y + headers[i].bottom();
        }
        canvas_.fillRect({x, from, x + thickness, bottom}, brush);
    };
    for (const GridColumn& column : columns) down(column.right);
    if (isFramed) down(left);
    if (linesCoverRowFocus()) drawRowFocusIndicator(instance_.table->currentRow);
}

}  // namespace rowvane
