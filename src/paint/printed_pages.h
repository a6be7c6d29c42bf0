#pragma once

#include <cstdint>

#include "layout/printer.h"
#include "paint/painter.h"
#include "paint/report_view.h"
#include "platform/draw/canvas.h"

namespace rowvane {

// A report laid out for paper, for print jobs and for the preview. A page can have several newspaper columns.
// If the report is wider than the paper, a page consists of several sheets side by side. The caller converts
// lengths for the printer meanwhile.
class PrintedPages {
 public:
    explicit PrintedPages(ReportView& view) : view_(view) {}

    void layOut(const DeviceFacts&, const PageMargins&, FontSource);
    // Returns whether the layout is still valid. Event handlers may have changed the rows or the definition.
    bool isLaidOut() const;

    int pages() const { return (view_.layout.pages() + columns_ - 1) / columns_; }
    int sheetsAcross() const;

    // Paints a sheet. Pages and sheets are numbered from 0. The origin of the canvas is the corner of the
    // printable area. If `only` is given, paints only this object. Returns whether an object was painted.
    bool paint(int page, int sheet, Canvas&, const RVGob* only = nullptr);
    // Scrolls the view to a sheet without painting it.
    void turnTo(int page, int sheet);

 private:
    bool paintColumns(int page, Canvas&, const RVGob* only, RVPainter::Bands);

    ReportView& view_;
    RVPainter::TextMemory texts_;
    PageMargins margins_;
    int columns_ = 1;
    int stepAcross_ = 1;
    std::uint32_t rowMoves_ = 0, scaleGeneration_ = 0;
};

}  // namespace rowvane
