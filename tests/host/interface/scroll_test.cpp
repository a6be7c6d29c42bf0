#include <gtest/gtest.h>

#include <string>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

namespace {

// 100 rows of 20 pixels in a window that shows 10 of them.
class Scrolling : public testing::Test {
 protected:
    void SetUp() override {
        std::u16string rows;
        for (int i = 0; i < 100; ++i) rows += i == 0 ? u"1" : u",1";
        control = compileControl(withValues({rows}, uR"(
            release 10.5; rowvane(units=1) header(height=0) detail(height=20) footer(height=0)
            table(column=(type=long name=a dbname="a"))
            data({})
            column(id=1 name=a band=detail x="0" y="0" width="50" height="16" tabsequence=10))"));
        rvCreateWindow(nullptr, u"", 0x10000000, 0, 0, 100, 201, nullptr, 0, nullptr, control);
    }
    void TearDown() override { rvFree(control); }

    std::intptr_t send(std::uint32_t message, std::intptr_t value = 0) {
        return rvSendMessage(control, message, 0, value);
    }

    RVHandle control = nullptr;
};

}  // namespace

TEST_F(Scrolling, MovesNoFurtherThanTheCellNeeds) {
    const struct {
        std::uint32_t message;
        std::intptr_t row;
        int firstShown, current;
    } steps[] = {
        {RV_MSG_NEXT_ROW, 0, 1, 2},    {RV_MSG_GO_TO_ROW, 10, 1, 10},    {RV_MSG_NEXT_ROW, 0, 2, 11},
        {RV_MSG_NEXT_PAGE, 0, 12, 12}, {RV_MSG_PRIOR_ROW, 0, 11, 11},    {RV_MSG_PRIOR_PAGE, 0, 1, 1},
        {RV_MSG_PRIOR_ROW, 0, 1, 1},   {RV_MSG_GO_TO_ROW, 50, 50, 50},   {RV_MSG_LAST_CELL, 0, 91, 100},
        {RV_MSG_NEXT_ROW, 0, 91, 100}, {RV_MSG_GO_TO_ROW, 500, 91, 100}, {RV_MSG_FIRST_CELL, 0, 1, 1},
        {RV_MSG_GO_TO_ROW, -3, 1, 1},
    };
    for (const auto& step : steps) {
        EXPECT_EQ(send(step.message, step.row), step.firstShown) << step.message << " " << step.row;
        EXPECT_EQ(send(RV_MSG_CURRENT_ROW), step.current) << step.message << " " << step.row;
    }
}

TEST_F(Scrolling, LetsProgramsSelectCells) {
    EXPECT_EQ(rvModify(control, u"rowvane.selected='2/3/a'"), nullptr);
    char16_t* told = rvDescribe(control, u"rowvane.selected rowvane.selected.data");
    EXPECT_EQ(std::u16string(told), u"2/3/a\n1\r\n1");
    rvStgFree(control, told);
    char16_t* error = rvModify(control, u"rowvane.selected='2/3/b'");
    EXPECT_NE(error, nullptr);
    rvStgFree(control, error);
}

// The window shows the rows that have already been retrieved.
TEST(ScrollingRows, IsPossibleDuringARetrieve) {
    RVLogin login{};
    login.database = u":memory:";
    RVTransactionHandle transaction = rvTransactionConnect(&login, nullptr);
    RVHandle control = compileControl(uR"=(
        release 10.5; rowvane(units=1) header(height=0) detail(height=20) footer(height=0)
        table(column=(type=long name=a dbname="a")
            retrieve="WITH RECURSIVE n(a) AS (SELECT 1 UNION ALL SELECT a + 1 FROM n WHERE a < 300)
                SELECT a FROM n")
        column(id=1 name=a band=detail x="0" y="0" width="50" height="16" tabsequence=10))=");
    rvCreateWindow(nullptr, u"", 0x10000000, 0, 0, 100, 201, nullptr, 0, nullptr, control);
    rvSetTrans(control, transaction);
    rvSetEventFlags(nullptr, ~0u, ~0u, control);
    DS_SetNotifyFunc(
        control, [](RVHandle teller, std::uint32_t, std::uintptr_t wParam, std::intptr_t, void*) {
            static int rows = 0;
            if (wParam >> 16 != RV_EVENT_ROW_RETRIEVED) return 0;
            constexpr std::uint32_t requests[] = {RV_MSG_GO_TO_ROW, RV_MSG_NEXT_PAGE, RV_MSG_LAST_CELL,
                                                  RV_MSG_PRIOR_PAGE, RV_MSG_NEXT_ROW};
            ++rows;
            rvSendMessage(teller, requests[rows % 5], 0, rows);
            return 0;
        });
    EXPECT_EQ(rvRetrieve(control, nullptr, 1), 300);
    EXPECT_EQ(rvSendMessage(control, RV_MSG_GO_TO_ROW, 0, 300), 291);
    rvFree(control);
    rvTransactionFree(transaction);
}
