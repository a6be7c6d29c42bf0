#pragma once

#include <cstdint>

#include "layout/printer.h"
#include "paint/painter.h"
#include "paint/report_view.h"
#include "platform/draw/canvas.h"

namespace rowvane {

// A report as it is printed: laid out for paper and painted sheet by sheet. A page may have several columns,
// as in a newspaper, and takes several sheets side by side when the report is wider than the paper. For a
// print job and for the preview, both of which convert lengths for the printer meanwhile.
class PrintedPages {
 public:
    explicit PrintedPages(ReportView& view) : view_(view) {}

    void layOut(const DeviceFacts&, const PageMargins&, FontSource);
    // Owners and messages may have changed the rows or the definition since.
    bool isLaidOut() const;

    int pages() const { return (view_.layout.pages() + columns_ - 1) / columns_; }
    int sheetsAcross() const;

    // All pages and sheets count from 0. The canvas begins where the printer can draw. Answers whether the
    // object was shown that is the only one wanted.
    bool paint(int page, int sheet, Canvas&, const RVGob* only = nullptr);
    // What a paint of the sheet leaves in the view, for those who only ask.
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
