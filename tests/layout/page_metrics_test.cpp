#include "layout/page_metrics.h"

#include "core/definition/modify.h"
#include "tests/layout/report.h"

namespace rowvane {

TEST(PageMetrics, ContainsTheSheetAndItsMarginsInPixels) {
    auto instance = report(1, u"rowvane(units=1 print.margin.left=96 print.margin.top=16)");
    PageMetrics metrics = rvSetupPrintMetrics(*instance, {2000, 2000});
    EXPECT_EQ(metrics.sheet, (Size{816, 1056}));
    EXPECT_EQ(metrics.extent, metrics.sheet);
    EXPECT_EQ(metrics.margins.left, 96);
    EXPECT_EQ(metrics.margins.top, 16);
    EXPECT_EQ(metrics.margins.right, 24);  // the default margin

    instance->print.previewRulers = true;
    instance->print.previewZoom = 50;
    instance->print.orientation = 1;
    metrics = rvSetupPrintMetrics(*instance, {2000, 2000});
    EXPECT_EQ(metrics.ruler, (Size{18, 18}));
    EXPECT_EQ(metrics.extent, (Size{528 + 36, 408 + 36}));
    EXPECT_EQ(metrics.margins.left, 48 + 18);

    instance->print.printerName = u"Nobody's printer";
    EXPECT_EQ(rvSetupPrintMetrics(*instance, {2000, 2000}).sheet, (Size{816, 1056}));
}

TEST(PageMetrics, DetectsBandsThatLeaveNoRoomForRows) {
    // The sheet has 1056 pixels. The printer can't print on 24 of them at the top and at the bottom.
    EXPECT_FALSE(bandsExceedPage(*report(1, u"rowvane(units=1) header(height=1000) footer(height=7)")));
    EXPECT_TRUE(bandsExceedPage(*report(1, u"rowvane(units=1) header(height=1000) footer(height=8)")));
}

TEST(PageMetrics, ANegativeZoomFitsTheSheetIntoTheWindow) {
    auto instance = report(1, u"rowvane(units=1)");
    struct {
        Size window;
        int zoom;
    } cases[] = {{{816, 1056}, 100}, {{408, 1056}, 50}, {{408, 264}, 25}, {{0, 0}, 1}};
    for (auto& [window, zoom] : cases) {
        EXPECT_EQ(modifyProperties(*instance, u"rowvane.print.preview.zoom=-1"), u"");
        rvSetupPrintMetrics(*instance, window);
        EXPECT_EQ(instance->print.previewZoom, zoom);
    }
    EXPECT_EQ(modifyProperties(*instance, u"rowvane.print.preview.zoom=70 rowvane.print.preview.zoom=32001"),
              u"");
    rvSetupPrintMetrics(*instance, {100, 100});
    EXPECT_EQ(instance->print.previewZoom, 70);
}

}  // namespace rowvane
