#pragma once

#include <cstdint>
#include <optional>

#include "layout/device_scale.h"
#include "layout/page_metrics.h"
#include "paint/printed_pages.h"
#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace rowvane {

// The sheets of paper that a control shows in place of its rows: the pages of its printer, made smaller, with
// rulers around them. The window shows a part of one sheet; scrolling goes on to the next one. Lengths of the
// report are converted for the printer as long as there is a preview.
class PagePreview {
 public:
    // The view is laid out for paper from now on.
    explicit PagePreview(ReportView& view) : view_(view) {}

    void layOut(Size window);
    void paint(Canvas&, const Rect& area);

    // --- Where the window is: all sheets stand one below the other
    int maximum() const;
    int position() const { return positionOf(sheet_) + nearby(corner_.y); }
    void scrollTo(int position);
    // Where a step with one of the codes of scroll bars leads. No step crosses the edge of a sheet.
    int after(int code) const;
    // How much of a sheet is seen at once.
    Size page() const;
    int maximumAcross() const { return metrics_.extent.width - page().width; }
    int positionAcross() const { return corner_.x; }
    void scrollAcross(int position);
    // The same lengths in pixels of the printer, in which the report is converted, and back.
    int toPaper(int pixels) const;
    int toWindow(int onPaper) const;

    // --- Sheets, from 0, in the order in which they are printed
    int sheets() const;
    int sheetsAcross() const { return pages_.sheetsAcross(); }
    int sheet() const { return sheet_; }
    int sheetOfRow(std::int32_t row) const;
    int positionOf(int sheet) const;
    // Tells which page it is while the thumb of a scroll bar is held.
    void showNumber(bool shows) { showsNumber_ = shows; }

    // A point of the window as the view has it; none beside the printed part of the sheet.
    std::optional<Point> onReport(Point inWindow) const;

    // --- Margins, which the mouse takes hold of in the rulers
    Cursor cursorAt(Point) const;  // none where there is no margin
    bool beginDrag(Point);
    bool drag(Point);
    void cancelDrag() { dragged_ = Margin::None; }
    // The statement that sets the new margin; empty when none was dragged.
    std::u16string finishDrag(Point);

 private:
    enum class Margin : std::uint8_t { None, Left, Right, Top, Bottom };

    double scale() const;  // pixels of the window for one of the printer
    Margin marginAt(Point) const;
    void turn() { pages_.turnTo(sheet_ / sheetsAcross(), sheet_ % sheetsAcross()); }

    ReportView& view_;
    PrintedPages pages_{view_};
    std::optional<DeviceScaleScope> paper_;
    PageMetrics metrics_;
    Size window_;
    int sheet_ = 0;
    Point corner_;  // of the window on the sheet
    bool showsNumber_ = false;
    Margin dragged_ = Margin::None;
    Point dragPlace_;
};

}  // namespace rowvane
