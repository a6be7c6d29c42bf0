#pragma once

#include <cstdint>
#include <optional>

#include "layout/device_scale.h"
#include "layout/page_metrics.h"
#include "paint/printed_pages.h"
#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace rowvane {

// The print preview, which replaces the rows in the window of a control. It shows the printed pages, reduced
// and surrounded by rulers. The window shows a part of one sheet; scrolling continues on the next one. During
// the preview, lengths of the report are converted for the printer.
class PagePreview {
 public:
    // Lays out the view for paper until the preview is destroyed.
    explicit PagePreview(ReportView& view) : view_(view) {}

    void layOut(Size window);
    void paint(Canvas&, const Rect& area);

    // --- Scroll position: the sheets are arranged one below the other
    int maximum() const;
    int position() const { return positionOf(sheet_) + nearby(corner_.y); }
    void scrollTo(int position);
    // Returns the position after a step with one of the codes of scroll bars. A step stops at the edge of a
    // sheet.
    int after(int code) const;
    // Returns the size of the part of a sheet that is visible at once.
    Size page() const;
    int maximumAcross() const { return metrics_.extent.width - page().width; }
    int positionAcross() const { return corner_.x; }
    void scrollAcross(int position);
    // These functions convert between pixels of the window and of the printer.
    int toPaper(int pixels) const;
    int toWindow(int onPaper) const;

    // --- Sheets, from 0, in the order in which they are printed
    int sheets() const;
    int sheetsAcross() const { return pages_.sheetsAcross(); }
    int sheet() const { return sheet_; }
    // Returns the visible page, from 0. It can have several sheets.
    int currentPage() const { return sheet_ / sheetsAcross(); }
    int sheetOfRow(std::int32_t row) const;
    int positionOf(int sheet) const;
    // Shows or hides the page number, which is visible while the user drags the scroll bar.
    void showNumber(bool shows) { showsNumber_ = shows; }

    // Converts a point of the window to the coordinates of the view. Returns nothing outside the printable
    // part of the sheet.
    std::optional<Point> onReport(Point inWindow) const;

    // --- Margins, which the user can drag in the rulers
    Cursor cursorAt(Point) const;  // an empty cursor if there is no margin
    bool beginDrag(Point);
    bool drag(Point);
    void cancelDrag() { dragged_ = Margin::None; }
    // Returns the statement that sets the new margin, or an empty string if none was dragged.
    std::u16string finishDrag(Point);

 private:
    enum class Margin : std::uint8_t { None, Left, Right, Top, Bottom };

    double scale() const;  // pixels of the window for each pixel of the printer
    Margin marginAt(Point) const;
    void turn() { pages_.turnTo(currentPage(), sheet_ % sheetsAcross()); }

    ReportView& view_;
    PrintedPages pages_{view_};
    std::optional<DeviceScaleScope> paper_;
    PageMetrics metrics_;
    Size window_;
    int sheet_ = 0;
    Point corner_;  // position of the window on the sheet
    bool showsNumber_ = false;
    Margin dragged_ = Margin::None;
    Point dragPlace_;
};

}  // namespace rowvane
