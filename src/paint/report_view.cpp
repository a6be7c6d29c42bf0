#include "paint/report_view.h"

#include <algorithm>

#include "core/attributes/units.h"
#include "core/expression.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "layout/borders.h"
#include "layout/device_scale.h"
#include "layout/report_width.h"
#include "layout/sliding_object.h"
#include "objects/column_gob.h"

namespace rowvane {

namespace {

bool scrollsWithRows(const RVBand& band) {
    switch (band.kind()) {
        case RVBandKind::Detail:
        case RVBandKind::GroupHeader:
        case RVBandKind::GroupTrailer:
        case RVBandKind::Summary:
            return true;
        default:
            return false;
    }
}

int bandTop(const ReportView& view, const RVBand& band) {
    const PageFrame& frame = view.frame();
    if (band.kind() == RVBandKind::Footer) return frame.footer.top;
    if (band.kind() != RVBandKind::Header) return scrollsWithRows(band) ? frame.rows.top : 0;
    for (std::size_t i = 0; i < frame.headers.size(); ++i)
        if (view.instance.headers[i].get() == &band) return frame.headers[i].top;
    return 0;
}

int toWindow(std::int64_t coordinate) {
    constexpr std::int64_t most = 1 << 28;
    return static_cast<int>(std::clamp(coordinate, -most, most));
}

}  // namespace

void ReportView::layOut(FontSource fonts) {
    const int width = size.width - 2 * origin.x;
    show(rowvane::layout(instance, {.height = size.height, .width = width, .fonts = fonts}));
}

void ReportView::layOutAgain(ChangedRows changed, FontSource fonts) {
    show(rowvane::layout(instance, {.height = size.height,
                                    .width = size.width - 2 * origin.x,
                                    .fonts = fonts,
                                    .previous = &layout,
                                    .changed = changed}));
}

void ReportView::show(RVLayout laidOut) {
    layout = std::move(laidOut);
    scrollY = std::clamp<std::int64_t>(scrollY, 0, layout.height());
    rvVisibleRowsCompute(*this);
}

int rvLayoutToWindowX(const ReportView& view, Pane pane, int x) {
    std::int64_t left = pane == Pane::Left ? -std::int64_t{view.scrollX}
                                           : std::int64_t{view.splitX} + splitBarWidth - view.rightScrollX;
    return toWindow(left + view.origin.x + x);
}

int rvBandToWindowY(const ReportView& view, const RVBand& band, std::int64_t y) {
    return toWindow(bandTop(view, band) + y - (scrollsWithRows(band) ? view.scrollY : 0) + view.origin.y);
}

PagePlace placeOnPage(const ReportView& view, const RVBand& band, std::int64_t top) {
    return scrollsWithRows(band) ? view.layout.placeAt(top) : PagePlace();
}

std::int64_t layoutY(const ReportView& view, int windowY) {
    return std::int64_t{windowY} - view.origin.y - view.frame().rows.top + view.scrollY;
}

Pane paneAt(const ReportView& view, int windowX) {
    return view.splitX > 0 && windowX > view.splitX ? Pane::Right : Pane::Left;
}

Rect paneArea(const ReportView& view, Pane pane) {
    if (pane == Pane::Right) return {view.splitX + splitBarWidth, 0, view.size.width, view.size.height};
    return {0, 0, view.splitX > 0 ? view.splitX : view.size.width, view.size.height};
}

void rvVisibleRowsCompute(ReportView& view) {
    if (!view.instance.table) return;
    RVTableBlock& table = *view.instance.table;
    std::int32_t first = -1, last = -1;
    if (view.layout.rowCount() > 0) {
        first = view.layout.lineAt(view.scrollY).firstRow;
        std::int64_t bottom = view.scrollY + view.frame().rows.height;
        LayoutLine line = view.layout.lineAt(bottom - 1);
        if (line.bottom() > bottom && line.firstRow > first) line = *view.layout.line(line.firstRow - 1);
        last = line.lastRow();
    }
    if (first == table.firstVisibleRow && last == table.lastVisibleRow) return;
    table.firstVisibleRow = first;
    table.lastVisibleRow = last;
}

std::optional<Rect> rvRowRect(const ReportView& view, std::int32_t row) {
    const RVTableBlock& table = *view.instance.table;
    const std::optional<LayoutLine> line = view.layout.line(row);
    if (!line || line->height == 0 || line->lastRow() < table.firstVisibleRow ||
        line->firstRow > table.lastVisibleRow + 1)
        return std::nullopt;
    const RVBand& detail = *view.instance.detail;
    return Rect{0, rvBandToWindowY(view, detail, line->top), view.size.width,
                rvBandToWindowY(view, detail, line->bottom())};
}

namespace {

// Returns the position of a band that belongs to a row.
LayoutLine lineOf(const ReportView& view, const RVBand& band, std::int32_t row) {
    const RVLayout& layout = view.layout;
    const std::optional<LayoutLine> line = layout.line(row);
    if (!scrollsWithRows(band) || !line) return {.firstRow = row};
    if (band.kind() == RVBandKind::Detail) return *line;
    const std::span<const LayoutStrip> strips = layout.strips();
    const auto rows = strips.begin() + static_cast<std::ptrdiff_t>(layout.stripAt(line->top));
    auto isBand = [&](const LayoutStrip& strip) {
        return strip.kind == band.kind() && strip.level == band.groupLevel;
    };
    // The header of a group is above its rows, and all other bands are below them.
    auto found = std::find_if(rows, strips.end(), isBand);
    if (band.kind() == RVBandKind::GroupHeader) {
        const auto above = std::find_if(std::make_reverse_iterator(rows), strips.rend(), isBand);
        found = above == strips.rend() ? strips.end() : std::prev(above.base());
    }
    return {.top = found == strips.end() ? 0 : found->top, .firstRow = row};
}

// Returns nothing if the object is hidden.
std::optional<Rect> placeOf(const ReportView& view, const RVGob& gob, std::int32_t row, Pane pane) {
    if (gob.sizeToDisplay) return Rect{0, 0, view.size.width, view.size.height};
    const RVBand& band = *gob.band;
    const LayoutLine line = lineOf(view, band, row);
    RVPaintContext context(view.instance);
    RVSlidingObject objects(view.instance, context);
    // A sheet contains each object once for each label.
    bool isSheet = view.instance.style == RVPresentationStyle::Label;
    for (auto& [placed, rect, shownRow] : objects.place(band, line, placeOnPage(view, band, line.top))) {
        if (placed != &gob || (isSheet && shownRow != row)) continue;
        const AtRow at(view.instance, shownRow);
        // Empty texts keep their height, so that the user can click into them.
        int height = rect.height() > 0 ? rect.height() : gob.height(view.instance);
        int y = rvBandToWindowY(view, band, line.top + rect.top);
        int x = rvLayoutToWindowX(view, pane, rect.left);
        return Rect{x, y, x + rect.width(), y + height};
    }
    return std::nullopt;
}

}  // namespace

std::optional<Rect> rvObjectRowRect(const ReportView& view, const RVGob& gob, std::int32_t row, Pane pane) {
    const bool isSeen = gob.sizeToDisplay || gob.band->kind() != RVBandKind::Detail || rvRowRect(view, row);
    return isSeen ? placeOf(view, gob, row, pane) : std::nullopt;
}

Rect rvGobRect(const ReportView& view, const RVGob& gob, std::int32_t row, Pane pane) {
    if (auto place = placeOf(view, gob, row, pane)) return *place;
    const AtRow at(view.instance, row);
    const int x = rvLayoutToWindowX(view, pane, gob.x(view.instance));
    const int y = rvBandToWindowY(view, *gob.band, lineOf(view, *gob.band, row).top + gob.y(view.instance));
    return {x, y, x + gob.width(view.instance), y + gob.height(view.instance)};
}

std::optional<Rect> rvColumnCellRect(const ReportView& view, const RVGob& gob, std::int32_t row, Pane pane) {
    auto found = rvObjectRowRect(view, gob, row, pane);
    if (!found) return std::nullopt;
    constexpr int least = 2;
    Rect cell = *found;
    cell.bottom = std::max(cell.bottom, cell.top + least);
    const Rect area = paneArea(view, pane);
    cell.left = pane == Pane::Right ? std::max(cell.left, area.left) : cell.left;
    if (view.splitX > 0) cell.right = std::min(cell.right, area.right);

    if (view.instance.foreground) {
        RVPaintContext context(view.instance);
        RVSlidingObject objects(view.instance, context);
        for (auto& [cover, rect, shownRow] : objects.place(*view.instance.foreground, row)) {
            if (cell.left >= cell.right) break;
            const AtRow at(view.instance, shownRow);
            const auto border = static_cast<BorderStyle>(rvExprEvalIntAttr(view.instance, cover->border));
            Rect covered = RVPaintAccentHelper(view.instance)
                               .GetBorderRect(border, rect)
                               .movedBy(rvLayoutToWindowX(view, pane, 0),
                                        rvBandToWindowY(view, *view.instance.foreground, 0));
            if (cover->sizeToDisplay) covered = {0, 0, view.size.width, view.size.height};
            if (intersect(covered, cell).isEmpty()) continue;
            if (covered.left > cell.left)
                cell.right = covered.left;
            else
                cell.left = covered.right;
        }
    }
    if (cell.left >= cell.right) return std::nullopt;
    return cell;
}

int reportWidth(const ReportView& view) {
    return std::max(rvUnitsToPixelsX(view.instance, view.instance.designWidth), view.layout.crosstabsRight());
}

int rvPrintGetPageColumns(const ReportView& view) {
    int page = view.size.width - view.origin.x;
    if (page <= 0 || view.instance.print.columns > 1 || view.instance.style == RVPresentationStyle::Label)
        return 1;
    const int report =
        std::max(widthOnPaper(view.instance), view.layout.crosstabsRight()) - roundingOnPaper(view.instance);
    return std::max((report + page - 1) / page, 1);
}

}  // namespace rowvane
