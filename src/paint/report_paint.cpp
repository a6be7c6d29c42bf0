#include "paint/report_paint.h"

#include <algorithm>

#include "core/attributes/colors.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/editing/current_cell.h"
#include "objects/column_data.h"
#include "objects/column_gob.h"
#include "objects/paint_context.h"
#include "paint/painter.h"
#include "platform/draw/system_table.h"
#include "platform/draw/text_layout.h"
#include "platform/window/update_region.h"
#include "platform/window/window_paint.h"

namespace rowvane {

namespace {

// Invalidates the edges of a rectangle, two pixels wide.
void invalidateFrame(WindowHandle window, const Rect& r) {
    for (const Rect& edge : {Rect{r.left - 1, r.top - 1, r.right + 1, r.top + 1},
                             Rect{r.left - 1, r.bottom - 1, r.right + 1, r.bottom + 1},
                             Rect{r.left - 1, r.top - 1, r.left + 1, r.bottom + 1},
                             Rect{r.right - 1, r.top - 1, r.right + 1, r.bottom + 1}})
        invalidateRect(window, edge, Erase::Yes);
}

}  // namespace

void rvPaintBackground(const ReportView& view, Canvas& canvas, const Rect& area) {
    const RVInstance& instance = view.instance;
    if (isTransparent(instance.color) || area.isEmpty()) return;
    canvas.fillRect(
        area, {.color = instance.print.preview ? GetSysColor(COLOR_BTNFACE) : rvColorToRGB(instance.color)});
}

void paintReport(ReportView& view, Canvas& canvas, const Rect& area) {
    CanvasState state(canvas);
    canvas.clip(area);
    rvPaintBackground(view, canvas, area);
    if (view.instance.printRun.active || view.size.width < 1 || view.size.height < 1) return;
    RVPainter(view, canvas).paint(area);
    startAnimationTimers(view);
    if (view.splitX > 0)
        canvas.fillRect({view.splitX, 0, view.splitX + splitBarWidth, view.size.height},
                        {.color = GetSysColor(COLOR_BTNSHADOW)});
}

void invalidateRowFocusIndicator(const ReportView& view, std::int32_t row) {
    const RowFocusIndicator& indicator = view.rowFocusIndicator;
    const auto place = rvRowRect(view, row);
    if (!place || indicator.kind == RowFocusIndicator::Kind::None) return;
    const auto window = static_cast<WindowHandle>(view.instance.window);
    if (indicator.kind == RowFocusIndicator::Kind::Rectangle) return invalidateFrame(window, *place);
    const int left = place->left + indicator.offset.x - view.scrollX, top = place->top + indicator.offset.y;
    invalidateRect(window, {left, top, left + indicator.picture.width, top + indicator.picture.height},
                   Erase::Yes);
}

void invalidateCurrentRow(const ReportView& view) {
    RVInstance& instance = view.instance;
    if (!instance.table) return;
    const RVTableBlock& table = *instance.table;
    invalidateRowFocusIndicator(view, table.currentRow);
    const RVColumnGob* gob = currentColumnObject(instance);
    const std::int32_t row = currentDataRow(instance);
    if (!gob) return;
    const AtRow at(instance, row);
    // The focus rectangle contains at least one line of text, and an editor can be higher than its cell.
    const int line = lineHeight(RVPaintContext(instance).font(gob->font), DT_EXTERNALLEADING) + 2;
    for (Pane pane : {Pane::Left, Pane::Right}) {
        if (pane == Pane::Right && view.splitX == 0) continue;
        // Includes parts that other objects cover: the cell may show or hide the arrow button of its list.
        if (auto cell = rvObjectRowRect(view, *gob, row, pane)) {
            const int height = std::max({cell->height(), line, view.fieldHeight});
            invalidateRect(static_cast<WindowHandle>(instance.window),
                           {cell->left - 1, cell->top - 1, cell->right + 1, cell->top + height + 1},
                           Erase::Yes);
        }
    }
}

}  // namespace rowvane
