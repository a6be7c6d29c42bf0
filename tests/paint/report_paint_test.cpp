#include "paint/report_paint.h"

#include <gtest/gtest.h>

#include "core/attributes/colors.h"
#include "data/editing/current_cell.h"
#include "layout/control_setup.h"
#include "platform/draw/raster_canvas.h"
#include "platform/window/update_region.h"
#include "platform/window/window.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"
#include "tests/layout/report.h"

using namespace rowvane;

namespace {

Image painted(ReportView& view) {
    view.layOut();
    RasterCanvas canvas(view.size);
    paintReport(view, canvas, canvas.image().bounds());
    return canvas.image();
}

}  // namespace

TEST(ReportPaint, FillsBandsAndSelectedRowsOnTheScreenOnly) {
    auto instance = report(3, uR"(
        rowvane(units=1 color=65280) header(height=10) detail(height=10 color="255") footer(height=0))");
    instance->selectedRows.insert(instance->table->row(1)->id);
    ReportView view(*instance);
    view.size = {50, 60};
    Image image = painted(view);
    const std::uint32_t report = pixelOf(0x00FF00), row = pixelOf(0x0000FF);
    EXPECT_EQ(image.at(5, 5), report);
    EXPECT_EQ(image.at(5, 10), row);  // the line between header and rows belongs to the first row
    EXPECT_EQ(image.at(5, 20), row);
    EXPECT_EQ(image.at(5, 21), pixelOf(GetSysColor(COLOR_HIGHLIGHT)));
    EXPECT_EQ(image.at(5, 31), row);
    EXPECT_EQ(image.at(5, 41), report);

    instance->printRun.active = true;
    EXPECT_EQ(painted(view).at(5, 15), report);
}

TEST(ReportPaint, EachPaneShowsItsOwnPartOfTheReport) {
    auto instance = report(1, uR"(
        rowvane(units=1) header(height=0) detail(height=20) footer(height=0)
        rectangle(band=detail x="0" y="0" width="10" height="10"
            brush.hatch="6" brush.color="255" pen.style="5" pen.width="1" pen.color="0"))");
    ReportView view(*instance);
    view.size = {100, 40};
    view.splitX = 40;
    view.rightScrollX = 5;
    Image image = painted(view);
    const std::uint32_t red = pixelOf(255), white = pixelOf(0xFFFFFF);
    const int right = 40 + splitBarWidth;
    EXPECT_EQ(image.at(8, 3), red);
    EXPECT_EQ(image.at(42, 3), pixelOf(GetSysColor(COLOR_BTNSHADOW)));
    EXPECT_EQ(image.at(right + 2, 3), red);
    EXPECT_EQ(image.at(right + 6, 3), white);
}

namespace {

ReportView* shown = nullptr;

LResult reportProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    if (message != WM_PAINT) return defaultWindowProcedure(window, message, wParam, lParam);
    {
        const Painting painting(window);
        paintReport(*shown, painting.canvas(), painting.region().bounds());
    }
    return 0;
}

}  // namespace

TEST(ReportPaint, IndicatorsMoveWithTheCurrentRowAndCell) {
    // The foreground covers all rows. Their cells are visible, but can't have an editor.
    auto instance = report({1, 2, 3}, uR"(
        rowvane(units=1) header(height=0) detail(height=20 color="15132390") footer(height=0)
        column(id=1 band=detail x="10" y="2" width="60" height="16" tabsequence=10 ddlb.limit=0
            font.height="-9")
        text(band=foreground x="0" y="0" width="9" height="9" text="" sizetodisplay=1))");
    ReportView view(*instance);
    view.size = {100, 61};
    shown = &view;
    registerWindowClass({u"Report", 0, reportProcedure});
    WindowHandle window =
        createWindow({.className = u"Report", .style = WS_VISIBLE, .width = 100, .height = 61});
    linkWindow(*instance, window);
    view.layOut();
    view.rowFocusIndicator.kind = RowFocusIndicator::Kind::Rectangle;
    renumberCurrentRow(*instance, 0);
    instance->table->currentColumn = 1;
    setFocus(window);
    invalidateWindow(window, Erase::Yes);
    updateWindow(window);
    Image before = windowImage(window);

    invalidateCurrentRow(view);
    renumberCurrentRow(*instance, 1);
    invalidateCurrentRow(view);
    updateWindow(window);
    Image after = windowImage(window);
    EXPECT_NE(after.pixels, before.pixels);

    invalidateWindow(window, Erase::Yes);
    updateWindow(window);
    EXPECT_EQ(after.pixels, windowImage(window).pixels);
    destroyWindow(window);
    shown = nullptr;
}
