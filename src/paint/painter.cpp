#include "paint/painter.h"

#include <algorithm>

#include "core/attributes/colors.h"
#include "core/band.h"
#include "core/expression.h"
#include "core/instance_registry.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "expr/page_layout.h"
#include "layout/device_scale.h"
#include "layout/label_sheet.h"
#include "objects/bitmap_gob.h"
#include "objects/button_gob.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "objects/document_gob.h"
#include "objects/graph_gob.h"
#include "objects/groupbox_gob.h"
#include "objects/report_gob.h"
#include "objects/shape_gobs.h"
#include "objects/text_gob.h"
#include "objects/tree_settings.h"
#include "paint/cell_buttons.h"
#include "paint/cell_focus.h"
#include "paint/document_paint.h"
#include "paint/graph_paint.h"
#include "paint/nested_paint.h"
#include "paint/print_job.h"
#include "paint/rich_text_paint.h"

namespace rowvane {

namespace {

const RVBand& bandOf(const RVInstance& instance, const LayoutStrip& strip) {
    switch (strip.kind) {
        case RVBandKind::GroupHeader:
            return *instance.groups[static_cast<std::size_t>(strip.level)]->header;
        case RVBandKind::GroupTrailer:
            return *instance.groups[static_cast<std::size_t>(strip.level)]->trailer;
        case RVBandKind::Summary:
            return *instance.summary;
        default:
            return *instance.detail;
    }
}

bool isWithin(const Rect& inner, const Rect& outer) {
    return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
           inner.bottom <= outer.bottom;
}

}  // namespace

RVPainter::RVPainter(ReportView& view, Canvas& canvas)
    : view_(view),
      instance_(view.instance),
      canvas_(canvas),
      context_(view.instance, canvas.fontSource()),
      objects_(view.instance, context_),
      borders_(view.instance),
      repeated_(view.instance) {}

void RVPainter::paintPage(std::int32_t page, Bands bands) {
    bands_ = bands;
    view_.scrollY = std::int64_t{page} * view_.layout.pageHeight();
    rvVisibleRowsCompute(view_);
    paint({0, -1, view_.size.width, view_.size.height});
}

void RVPainter::paint(const Rect& update) {
    const PagesScope pages(instance_, view_.layout);
    isFirstColumn_ = view_.layout.pageAt(view_.scrollY) % view_.layout.columns() == 0;
    for (Pane pane : {Pane::Left, Pane::Right}) {
        if (pane == Pane::Right && view_.splitX == 0) continue;
        pane_ = pane;
        CanvasState state(canvas_);
        if (view_.splitX > 0) canvas_.clip(paneArea(view_, pane));
        Rect area = paneArea(view_, pane);
        --area.top;  // on paper, the first band has a line above it, too
        paintPane(intersect(update, area));
    }
}

// Returns whether the report is a crosstab without rows, which has no columns either.
bool RVPainter::isEmptyCrosstab() const {
    if (instance_.style != RVPresentationStyle::Crosstab ||
        (instance_.table && instance_.table->rowCount() > 0))
        return false;
    return !instance_.foreground ||
           std::ranges::none_of(instance_.foreground->objects(),
                                [](const auto& object) { return object->kind() == RVGobKind::Crosstab; });
}

void RVPainter::paintPane(const Rect& update) {
    if (isEmptyCrosstab()) return;
    update_ = update;
    const PageFrame& frame = view_.frame();
    const std::int32_t firstRow = instance_.table ? instance_.table->firstVisibleRow : -1;
    const std::int32_t lastRow = instance_.table ? instance_.table->lastVisibleRow : -1;
    const PageFrame::Span all{0, view_.size.height};
    // On paper, everything on a sheet belongs to its page. In a window, a row belongs to the page on which it
    // begins.
    std::optional<PageTurn> sheet;
    if (view_.layout.placeAt(0).height > 0) sheet.emplace(view_.layout, view_.layout.pageAt(view_.scrollY));

    const auto paintForeground = [&] { paintFixedBand(instance_.foreground.get(), all, lastRow); };
    if (bands_ == Bands::Foreground) return paintForeground();
    paintFixedBand(instance_.background.get(), all, lastRow);
    for (std::size_t i = 0; i < frame.headers.size(); ++i)
        paintFixedBand(instance_.headers[i].get(), frame.headers[i], firstRow);
    paintRows();
    paintFixedBand(instance_.footer.get(), frame.footer, lastRow);
    if (!only_) paintGridLines();
    if (bands_ == Bands::All) paintForeground();
}

// Paints a band that doesn't scroll with the rows. It includes the line that separates it from the band
// above.
void RVPainter::paintFixedBand(const RVBand* band, const PageFrame::Span& place, std::int32_t row) {
    if (!band) return;
    const int top = rvBandToWindowY(view_, *band, 0);
    const Rect pane = paneArea(view_, pane_);
    area_ = intersect({pane.left, top - 1, pane.right, top + place.height}, update_);
    if (area_.isEmpty()) return;
    const AtRow at(instance_, row);
    isHighlighted_ = false;
    fillArea(area_, *band);
    page_ = {};
    const PageTurn shown(view_.layout, view_.layout.pageAt(view_.scrollY));
    paintObjects(*band, {.firstRow = row}, {rvLayoutToWindowX(view_, pane_, 0), top});
}

Rect RVPainter::paneRows() const {
    const Rect pane = paneArea(view_, pane_);
    const int top = rvBandToWindowY(view_, *instance_.detail, view_.scrollY);
    return {pane.left, top - 1, pane.right, top + view_.frame().rows.height};
}

void RVPainter::paintRows() {
    const Rect update = update_;
    update_ = intersect(update, paneRows());
    // Includes bands of which only the border is in the area, one pixel above them.
    const std::int64_t begin = std::max(layoutY(view_, update_.top), view_.scrollY),
                       end = std::min(layoutY(view_, update_.bottom) + 1,
                                      view_.scrollY + view_.frame().rows.height);

    if (!update_.isEmpty())
        view_.layout.forEachPart(begin, end,
                                 [&](const LayoutStrip& strip, std::int32_t row, std::int64_t top) {
                                     paintPart(bandOf(instance_, strip), row, top, strip.height);
                                 });
    drawCellFocus();
    if (!only_) paintTree();
    update_ = update;
}

// Paints a line of rows, or the header or trailer of a group, at its position in the layout.
void RVPainter::paintPart(const RVBand& band, std::int32_t row, std::int64_t top, std::int32_t height) {
    const Rect pane = paneArea(view_, pane_);
    const Point corner{rvLayoutToWindowX(view_, pane_, 0), rvBandToWindowY(view_, band, top)};
    page_ = view_.layout.placeAt(top);
    bandTop_ = corner.y;
    // Borders may extend into the line above, but not into the previous page.
    const bool goesOn = page_.height > 0 && top < view_.scrollY;
    const int above = goesOn ? rvBandToWindowY(view_, band, view_.scrollY) : corner.y - 1;
    area_ = intersect({pane.left, above, pane.right, corner.y + height}, update_);
    if (area_.isEmpty()) return;

    const RVLayout& layout = view_.layout;
    const bool hasRows = band.kind() == RVBandKind::Detail, hasGroups = !instance_.groups.empty();
    const LayoutLine line = hasRows && !showsOneRow() ? *layout.line(row) : LayoutLine{.firstRow = row};
    const bool isFirst = top <= view_.scrollY;
    const bool startsPage = isFirst || (hasGroups && layout.pageAt(top) != layout.pageAt(top - 1));
    const AtRow at(instance_, row);
    isHighlighted_ = (hasRows && showsOneRow() && isSelected(row)) || isSelectedNode(band, row);
    if (hasRows) hideRepeatedValues(row, startsPage);

    fillArea(isFirst ? area_ : intersect({pane.left, corner.y, pane.right, corner.y + height}, area_), band);
    paintObjects(band, line, corner);
    // On paper, the labels are cut already. The preview shows their edges.
    if (instance_.style == RVPresentationStyle::Label && instance_.print.preview)
        paintLabelOutlines(instance_, canvas_, corner, area_, line.labels);
    if (hasRows && row == instance_.table->currentRow && !linesCoverRowFocus()) drawRowFocusIndicator(row);
    if (startsPage && hasGroups && isOnScreen() && !instance_.hideGrayLine) drawGrayLine(corner.y - 2);
}

void RVPainter::hideRepeatedValues(std::int32_t row, bool startsPage) {
    if (repeated_.isEmpty()) return;
    const bool startsGroup = instance_.style != RVPresentationStyle::Crosstab &&
                             instance_.groupBreaks.firstLevelThatBreaks(row) >= 0;
    const bool isFirst = startsPage || startsGroup || row <= instance_.table->firstVisibleRow;
    repeated_.rvSuppressRepeatingValues(row, !isFirst);
}

// Returns whether the frame around the current row must be drawn after the grid lines, which would cover it.
bool RVPainter::linesCoverRowFocus() const {
    return view_.rowFocusIndicator.kind == RowFocusIndicator::Kind::Rectangle && showsGridLines();
}

void RVPainter::drawRowFocusIndicator(std::int32_t row) {
    if (!isOnScreen()) return;
    const RowFocusIndicator& indicator = view_.rowFocusIndicator;
    const auto rect = rvRowRect(view_, row);
    if (indicator.kind == RowFocusIndicator::Kind::None || !rect) return;
    if (indicator.kind == RowFocusIndicator::Kind::Picture) {
        const int left = rect->left + indicator.offset.x - (pane_ == Pane::Left ? view_.scrollX : 0);
        if (!indicator.picture.pixels.empty())
            canvas_.drawImage(indicator.picture, {left, rect->top + indicator.offset.y});
    } else if (hasFocus(instance_) && !instance_.readOnly) {
        canvas_.drawFocusRect({rect->left, rect->top - 1, rect->right, rect->bottom});
    }
}

// Draws the focus rectangle in the current cell, for cells that have no editor.
void RVPainter::drawCellFocus() {
    if (instance_.readOnly || update_.isEmpty()) return;
    const auto rect = currentCellFocusRect(view_, context_, pane_);
    if (!rect) return;
    CanvasState state(canvas_);
    canvas_.clip(update_);
    canvas_.drawFocusRect(*rect);
}

bool RVPainter::isSelected(std::int32_t row) const {
    if (instance_.selectedRows.empty() || !isOnScreen()) return false;
    const RVRowRecord* record = instance_.table->row(row);
    return record && instance_.selectedRows.contains(record->id);
}

bool RVPainter::isSelectedNode(const RVBand& band, std::int32_t row) const {
    if (!instance_.tree || !isOnScreen()) return false;
    const auto selected = instance_.tree->state.selected(instance_);
    const bool isRow = band.kind() == RVBandKind::Detail;
    const std::int32_t level = isRow ? static_cast<std::int32_t>(instance_.groups.size()) : band.groupLevel;
    return selected && selected->row == row && selected->level == level &&
           band.kind() != RVBandKind::GroupTrailer;
}

Color RVPainter::rowColor() const {
    if (instance_.detail->color) {
        auto own = static_cast<RVColor>(number(instance_.detail->color));
        if (!isTransparent(own)) return rvColorToRGB(own);
    }
    return rvColorToRGB(instance_.color);
}

// Separates the rows of two pages with a line that is visible on the color of the rows.
void RVPainter::drawGrayLine(int y) {
    const Color rows = rowColor();
    auto draw = [&](int top, SystemColor color, SystemColor other) {
        const Rect line = intersect({0, top, paneArea(view_, pane_).right, top + 1}, update_);
        Color usual = GetSysColor(color);
        if (!line.isEmpty()) canvas_.fillRect(line, {.color = usual == rows ? GetSysColor(other) : usual});
    };
    draw(y, COLOR_3DLIGHT, COLOR_3DHILIGHT);
    draw(y + 1, COLOR_3DSHADOW, COLOR_3DDKSHADOW);
}

void RVPainter::fillArea(const Rect& area, const RVBand& band) {
    if (!isOnScreen() || area.isEmpty()) return;
    if (isHighlighted_) {
        canvas_.fillRect(area, {.color = GetSysColor(COLOR_HIGHLIGHT)});
        return;
    }
    if (!band.color) return;
    const auto color = static_cast<RVColor>(number(band.color));
    if (!isTransparent(color)) canvas_.fillRect(area, {.color = rvColorToRGB(color)});
}

void RVPainter::paintObjects(const RVBand& band, const LayoutLine& line, Point corner) {
    if (instance_.style == RVPresentationStyle::RichText)
        return paintRichText(view_, canvas_, band, line.firstRow, corner, area_);
    for (auto& [gob, place, row] : objects_.place(band, line, page_)) {
        if (gob->suppressed && !instance_.queryMode) continue;
        if (gob->hideSnaked && !isFirstColumn_) continue;
        if (only_ && gob != only_) continue;
        const AtRow at(instance_, row);
        const Rect rect = place.movedBy(corner.x, corner.y);
        // If an object exceeds its page only because of rounding, ignore the rest on the next page.
        if (page_.height > 0 && rect.top < area_.top && rect.bottom <= area_.top + page_.rounding) continue;
        const Rect outer = borders_.GetBorderRect(widestBorder(*gob, borderOf(*gob)), rect);
        const bool reachesOut = gob->sizeToDisplay || isTurned(*gob);
        const Rect area = areaFor(*gob, rect, outer);
        if (!reachesOut && intersect(outer, area).isEmpty()) continue;
        if (!reachesOut && isWithin(outer, area)) {
            paintObject(*gob, rect);
            continue;
        }
        CanvasState state(canvas_);
        canvas_.clip(area);
        paintObject(*gob, rect);
    }
    if (objects_.cutsLabels() && instance_.printRun.active)
        reportMissing(instance_, u"Some texts don't fit their labels. Use a smaller font.");
}

// Returns the area in which an object can be painted. Titles that are shown once for each page extend over
// all its newspaper columns. The border of an object as wide as the page is in the margin.
Rect RVPainter::areaFor(const RVGob& gob, const Rect& object, const Rect& withBorder) const {
    constexpr RVBandKind ofPage[] = {RVBandKind::Header, RVBandKind::Footer, RVBandKind::Background,
                                     RVBandKind::Foreground};
    if (gob.hideSnaked && std::ranges::find(ofPage, gob.band->kind()) != std::end(ofPage))
        return {area_.left, area_.top, area_.left + view_.layout.columns() * view_.size.width, area_.bottom};
    const int rounding = roundingOnPaper(instance_);
    if (!instance_.printRun.active || object.left < area_.left || object.right > area_.right + rounding)
        return area_;
    return {std::min(area_.left, withBorder.left), area_.top, std::max(area_.right, withBorder.right),
            area_.bottom};
}

// Returns the area of an object that fills the window, or the page within its margins.
Rect RVPainter::displayArea() const {
    const Rect pane = paneArea(view_, pane_);
    return {pane.left + view_.origin.x, view_.origin.y, pane.right - view_.origin.x,
            view_.size.height - view_.origin.y};
}

void RVPainter::paintObject(RVGob& gob, const Rect& rect) {
    hasPaintedObject_ = true;
    switch (gob.kind()) {
        case RVGobKind::Text:
            return paintText(static_cast<RVTextGob&>(gob), rect);
        case RVGobKind::Column:
            return paintColumn(static_cast<RVColumnGob&>(gob), rect);
        case RVGobKind::Compute:
            return paintCompute(static_cast<RVComputeGob&>(gob), rect);
        case RVGobKind::Rectangle:
        case RVGobKind::Ellipse:
        case RVGobKind::RoundRectangle:
            return paintShape(static_cast<RVRectGob&>(gob), rect);
        case RVGobKind::Line:
            return paintLine(static_cast<RVLineGob&>(gob), rect);
        case RVGobKind::Button:
            return paintButton(static_cast<RVButtonGob&>(gob), rect);
        case RVGobKind::Bitmap:
            return paintBitmap(static_cast<RVBitmapGob&>(gob), rect);
        case RVGobKind::GroupBox:
            return paintGroupBox(static_cast<RVGroupBoxGob&>(gob), rect);
        case RVGobKind::Report:
            if (auto place = paintNestedReport(instance_, static_cast<RVReportGob&>(gob), canvas_, rect,
                                               area_, instance_.evaluation.row))
                drawBorder(gob, borderOf(gob), *place, 0);
            return;
        case RVGobKind::Graph:
            paintGraph(instance_, static_cast<RVGraphGob&>(gob), canvas_,
                       gob.sizeToDisplay ? displayArea() : rect);
            // After the graph, which extends to the border.
            if (!gob.sizeToDisplay) drawBorder(gob, borderOf(gob), rect, 0);
            return;
        case RVGobKind::TableBlob:
        case RVGobKind::InkPicture:
        case RVGobKind::Ole:
            paintDocument(view_, static_cast<RVDocumentGob&>(gob), canvas_,
                          gob.sizeToDisplay ? displayArea() : rect);
            // Draw the border last: some viewers enlarge pictures slightly.
            if (!gob.sizeToDisplay) drawBorder(gob, borderOf(gob), rect, 0);
            return;
        case RVGobKind::Crosstab:
            return;  // it is only a container
    }
}

}  // namespace rowvane
