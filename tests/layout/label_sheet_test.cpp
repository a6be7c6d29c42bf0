#include "layout/label_sheet.h"

#include <gtest/gtest.h>

#include "layout/sliding_object.h"
#include "paint/report_view.h"
#include "tests/layout/layout_dump.h"
#include "tests/layout/report.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

std::u16string sheet(std::u16string_view more) {
    return withValues({more}, uR"(
        rowvane(units=1 processing=2 label.width=100 label.height=50 label.columns=3 label.columns.spacing=10
            label.rows=2 label.rows.spacing=5 {}) header(height=30) detail(height=50)
        text(name=a band=detail x="80" y="10" width="40" height="10" text="")
        text(name=b band=detail x="110" y="10" width="40" height="10" text=""))");
}

}  // namespace

TEST(LabelSheet, FillsRowsOrColumnsFirst) {
    auto across = report(1, sheet(u"")), down = report(1, sheet(u"label.topdown=yes"));
    EXPECT_EQ(labelPlace(*across, 1), (Rect{110, 0, 210, 50}));
    EXPECT_EQ(labelPlace(*across, 3), (Rect{0, 55, 100, 105}));
    EXPECT_EQ(labelPlace(*down, 1), (Rect{0, 55, 100, 105}));
}

TEST(LabelSheet, ShowsARowOnEachLabelAndClipsWideObjects) {
    auto instance = report(8, sheet(u"label.sheet=yes"));
    RVLayout laidOut = layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 121});
    EXPECT_EQ(dump(laidOut), "page 1: row 0-5 at 1 by 110\npage 2: row 6-7 at 1 by 110\n");

    RVPaintContext context(*instance, FontSource::MeasuringOnly);
    RVSlidingObject objects(*instance, context);
    auto& placed = objects.place(*instance->detail, *laidOut.line(7));
    ASSERT_EQ(placed.size(), 2U);
    EXPECT_EQ(placed[1].row, 7);
    EXPECT_EQ(placed[1].rect, (Rect{190, 10, 211, 20}));
}

// The paper is as long as the rows of labels, except for rounding errors.
TEST(LabelSheet, NeedsNoSecondPageForARowOfLabels) {
    auto instance = report(8, sheet(u""));
    RVLayout laidOut = layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 109});
    EXPECT_EQ(dump(laidOut), "page 1: row 0-5 at 1 by 108\npage 2: row 6-7 at 1 by 108\n");
}

TEST(LabelSheet, OutlinesOnlyVisibleLabels) {
    auto instance = report(1, sheet(u"label.shape=rectangle"));
    instance->label.rows = instance->label.columns = 32000;
    RecordingCanvas canvas;
    paintLabelOutlines(*instance, canvas, {5, 1}, {0, 0, 110, 60});
    EXPECT_EQ(
        canvas.describe(),
        "  clip 0,0 110,60\n  rectangle 5,1 106,52 pen #000000\n  rectangle 5,56 106,107 pen #000000\n");
}
