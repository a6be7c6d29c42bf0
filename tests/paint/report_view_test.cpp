#include "paint/report_view.h"
#include "layout/report_width.h"

#include <gtest/gtest.h>

#include "expr/evaluate.h"
#include "objects/column_gob.h"
#include "tests/layout/report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

TEST(ReportView, AWideReportNeedsSeveralPagesSideBySide) {
    auto wide = [](std::u16string_view settings) {
        auto instance = report(1, withValues({settings}, uR"(
            rowvane(units=1 {}) detail(height=20)
            text(band=detail x="1400" y="0" width="100" height="10" text=""))"));
        rvReportComputeWidth(*instance);
        ReportView view(*instance);
        view.size = {700, 500};
        return rvPrintGetPageColumns(view);
    };
    EXPECT_EQ(wide(u""), 3);
    EXPECT_EQ(wide(u"print.columns=2"), 1);
}

TEST(ReportView, ABorderNeedsNoPageOfItsOwn) {
    for (const char16_t* border : {u"0", u"1", u"2", u"6"}) {
        auto instance = report(1, withValues({border}, uR"(
            rowvane(units=1) detail(height=20)
            text(band=detail x="0" y="0" width="700" height="10" text="" border="{}"))"));
        ReportView view(*instance);
        view.size = {700, 500};
        EXPECT_EQ(rvPrintGetPageColumns(view), 1);
    }
}

TEST(ReportView, PanesScrollHorizontallyByThemselves) {
    auto instance = report(100, u"rowvane(units=1) header(height=20) detail(height=20)");
    ReportView view(*instance);
    view.size = {400, 121};
    view.layOut();
    view.splitX = 100;
    view.scrollX = 30;
    view.rightScrollX = 50;
    view.scrollY = 400;
    EXPECT_EQ(rvLayoutToWindowX(view, Pane::Left, 40), 10);
    EXPECT_EQ(rvLayoutToWindowX(view, Pane::Right, 60), 115);
    EXPECT_EQ(rvBandToWindowY(view, *instance->detail, 410), 31);
    EXPECT_EQ(rvBandToWindowY(view, *instance->headers[0], 5), 5);
    rvVisibleRowsCompute(view);
    EXPECT_EQ(instance->table->firstVisibleRow, 20);
    EXPECT_EQ(instance->table->lastVisibleRow, 24);
}

TEST(ReportView, SumsOfThePageIncludeOnlyVisibleRows) {
    auto instance = report({1, 2, 3, 4, 5, 6}, uR"=(
        rowvane(units=1) header(height=0) detail(height=20) footer(height=20)
        compute(name=s band=footer x="0" y="0" width="50" height="20" expression="sum(a for page)"))=");
    ReportView view(*instance);
    view.size = {400, 61};
    view.layOut();
    const RVExprNode& sum = *instance->findObject(u"s")->computedValue()->tree;
    EXPECT_EQ(rvExprEvalDouble(sum, {*instance, 0}), 3);
    view.scrollY = 40;
    rvVisibleRowsCompute(view);
    EXPECT_EQ(rvExprEvalDouble(sum, {*instance, 0}), 7);
}

TEST(ReportView, RowsSideBySideHaveSeparateObjects) {
    auto instance = report(7, uR"(
        rowvane(units=1 rows_per_detail=2) header(height=0) detail(height=20)
        column(name=one id=1 band=detail x="0" y="0" width="50" height="20")
        column(name=two id=1 row_in_detail=2 band=detail x="60" y="0" width="50" height="20"))");
    ReportView view(*instance);
    view.size = {400, 100};
    view.layOut();
    const RVGob& second = *instance->findObject(u"two");
    EXPECT_EQ(rvObjectRowRect(view, second, 5), (Rect{60, 41, 110, 61}));
    EXPECT_EQ(rvObjectRowRect(view, second, 6), std::nullopt);
}
