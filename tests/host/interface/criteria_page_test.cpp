#include <gtest/gtest.h>

#include "rowvane/graph.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

namespace {

RVHandle compile() {
    return compileControl(uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=char(9) name=town dbname="town") retrieve="SELECT town FROM emp")
        column(band=detail id=1 x="0" y="0" width="90" height="18"))");
}

}  // namespace

TEST(CriteriaPage, CanBeAddedToAPropertySheetOfTheProgram) {
    const RVHandle asked = compile();
    const RVHandle sheet = rvCreateWindow(nullptr, u"", 0, 0, 0, 500, 300, nullptr, 0, nullptr, compile());
    const RVRect place = {0, 0, 400, 200};
    int heard = 0;
    const auto changed = [](void* count) { ++*static_cast<int*>(count); };
    EXPECT_EQ(
        rvOpenCriteriaPage(asked, u"SELECT town FROM emp", nullptr, 0, nullptr, &place, changed, &heard),
        nullptr);
    const RVHandle page =
        rvOpenCriteriaPage(asked, u"SELECT town FROM emp", nullptr, 0, sheet, &place, changed, &heard);
    ASSERT_NE(page, nullptr);
    EXPECT_EQ(rvTellPage(page, BGR_PAGE_LEFT), 1);
    EXPECT_EQ(rvTellPage(page, BGR_PAGE_APPLIES), 1);
    EXPECT_EQ(heard, 0) << "nobody changed anything";
    rvFree(asked);
    EXPECT_EQ(rvTellPage(page, BGR_PAGE_APPLIES), 1) << "the control is gone, and nothing is left to ask";
    rvFree(sheet);
    EXPECT_EQ(rvTellPage(page, BGR_PAGE_APPLIES), 0);
}
