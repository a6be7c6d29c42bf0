#include "control/mouse_target.h"

#include "layout/control_setup.h"
#include "tests/layout/report.h"

using namespace rowvane;

namespace {

struct Shown {
    explicit Shown(std::u16string_view statements) : instance(report(3, statements)), view(*instance) {
        setUpDataStore(*instance);
        view.size = {200, 200};
        view.layOut(FontSource::MeasuringOnly);
    }
    std::pair<int, RVSizeHandle> at(int x, int y) const {
        const MouseTarget target = mouseTargetAt(view, {x, y});
        return {target.cursor.id, target.handle};
    }

    std::unique_ptr<RVInstance> instance;
    ReportView view;
};

std::pair<int, RVSizeHandle> sees(int cursor, RVSizeHandle handle) {
    return {cursor, handle};
}

}  // namespace

TEST(MouseTarget, FindsTheEdgesOfObjects) {
    const Shown shown(uR"(
        rowvane(units=1 row.resize=1 pointer="cross!") header(height=0) footer(height=0)
        detail(height=100 pointer="help!")
        rectangle(name=r band=detail x="20" y="20" width="60" height="60" resizeable=1 moveable=1
            brush.hatch="6" brush.color="0" pen.style="0" pen.width="1" pen.color="0" background.mode="1"
            background.color="0"))");
    // The rectangle covers 20 to 80, one pixel below the page header. The 4 pixels around it also belong to
    // its edges.
    using Handle = RVSizeHandle;
    EXPECT_EQ(shown.at(18, 50), sees(32644, Handle::Left));
    EXPECT_EQ(shown.at(18, 25), sees(32642, Handle::TopLeft));
    EXPECT_EQ(shown.at(82, 75), sees(32642, Handle::BottomRight));
    EXPECT_EQ(shown.at(25, 83), sees(32643, Handle::BottomLeft));
    EXPECT_EQ(shown.at(50, 19), sees(32645, Handle::Top));
    EXPECT_EQ(shown.at(50, 50), sees(32651, Handle::Whole));
    EXPECT_EQ(shown.at(150, 50), sees(32651, Handle::None));
    EXPECT_EQ(shown.at(150, 99), sees(5, Handle::RowEdge));
}

TEST(MouseTarget, FindsTheColumnsOfAGridInItsHeader) {
    const Shown shown(uR"(
        rowvane(units=1 processing=1 pointer="cross!") header(height=20) detail(height=20)
        column(name=a band=detail id=1 x="0" y="0" width="60" height="18" tabsequence=10))");
    EXPECT_EQ(shown.at(63, 10), sees(3, RVSizeHandle::ColumnEdge));
    EXPECT_EQ(shown.at(30, 10), sees(32515, RVSizeHandle::ColumnHeading));
    EXPECT_EQ(shown.at(63, 30), sees(32515, RVSizeHandle::None));
}
