#include <gtest/gtest.h>

#include "paint/painter.h"
#include "tests/layout/report.h"
#include "tests/support/recording_canvas.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

struct OpenTree : RVRowvane {
    using RVRowvane::RVRowvane;
    bool isNodeExpanded(int, int) const override { return true; }
};

// Returns what a part of the window draws for a tree of two groups with two rows each. Each node is 20 pixels
// high.
std::string drawnTree(std::u16string_view settings, std::int64_t scrollY, int height) {
    auto instance = report(4, withValues({settings}, uR"(
        rowvane(units=1 processing=8) header(height=0) detail(height=20) footer(height=0)
        group(level=1 by=("a") header.height=20 trailer.height=0)
        tree(type=1 indent=20 {}))"));
    instance->root = std::make_unique<OpenTree>(*instance);
    startGroups(*instance, {{0, 0}, {2, 0}});
    instance->printRun.active = true;  // with lines instead of dots
    ReportView view(*instance);
    view.size = {200, height + 1};
    view.layOut();
    view.scrollY = scrollY;
    rvVisibleRowsCompute(view);
    RecordingCanvas canvas;
    RVPainter(view, canvas).paint({0, 0, 200, height + 1});
    return canvas.describe();
}

}  // namespace

TEST(PainterTree, RowsAreConnectedToTheirGroup) {
    EXPECT_EQ(drawnTree(u"showconnectlines=yes showleafnodeconnectlines=yes", 0, 120), R"(    clip 0,0 200,121
    rectangle 12,7 21,16 pen #949494 brush #FFFFFF
    fill 14,11 19,12 brush #000000
    line 16,15 16,31 pen #7A7A7A
    line 16,31 36,31 pen #7A7A7A
    line 16,31 16,51 pen #7A7A7A
    line 16,51 36,51 pen #7A7A7A
    rectangle 12,67 21,76 pen #949494 brush #FFFFFF
    fill 14,71 19,72 brush #000000
    line 16,75 16,91 pen #7A7A7A
    line 16,91 36,91 pen #7A7A7A
    line 16,91 16,111 pen #7A7A7A
    line 16,111 36,111 pen #7A7A7A
)");
}

TEST(PainterTree, LinesContinueOutsideTheVisiblePart) {
    EXPECT_EQ(drawnTree(u"showconnectlines=yes showleafnodeconnectlines=yes", 20, 20), R"(    clip 0,0 200,21
    line 16,0 16,11 pen #7A7A7A
    line 16,11 36,11 pen #7A7A7A
    line 16,11 16,21 pen #7A7A7A
)");
}

TEST(PainterTree, BoxesAreDrawnWithoutLines) {
    const std::string box = "    clip 0,0 200,61\n    rectangle 12,7 21,16 pen #949494 brush #FFFFFF\n"
                            "    fill 14,11 19,12 brush #000000\n";
    EXPECT_EQ(drawnTree(u"showconnectlines=no", 0, 60), box);
    EXPECT_EQ(drawnTree(u"showconnectlines=yes showleafnodeconnectlines=no", 0, 60), box);
}
