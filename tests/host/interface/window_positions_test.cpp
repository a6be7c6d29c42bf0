#include <gtest/gtest.h>

#include <string>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

namespace {

// Three rows of 20 pixels. The mouse is over the text of the first row.
class WindowPositions : public testing::Test {
 protected:
    void SetUp() override {
        control = compileControl(uR"(
            release 10.5; rowvane(units=1) header(height=0) detail(height=20) footer(height=0)
            table(column=(type=long name=id dbname="id") column=(type=char(20) name=town dbname="t"))
            data(1,"Rome" 2,"Llanfairpwllgwyngyll" 3,"Oslo")
            column(name=n band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10)
            column(name=place band=detail id=2 x="50" y="0" width="50" height="18" tabsequence=20)
            text(name=note band=detail x="100" y="5" width="50" height="10" text="!"))");
        window = rvCreateWindow(nullptr, u"Towns", 0, -110, -10, 300, 200, nullptr, 0, nullptr, control);
        ASSERT_NE(window, nullptr);
        rvWinProc(window, RV_INPUT_MOUSE_MOVE, 0, 110 | 10 << 16);
    }
    void TearDown() override { rvFree(window); }

    std::u16string describe(const char16_t* request) const {
        char16_t* answer = rvDescribe(window, request);
        std::u16string text = answer;
        rvStgFree(window, answer);
        return text;
    }
    int widthOf(const char16_t* request) const {
        const std::u16string width = describe(request);
        return std::stoi(std::string(width.begin(), width.end()));
    }

    RVHandle control = nullptr, window = nullptr;
};

}  // namespace

TEST_F(WindowPositions, IdentifyTheObjectUnderAPoint) {
    char16_t text[32];
    EXPECT_EQ(rvGetBandUnderMouse(window, text, 32), 1);
    EXPECT_EQ(std::u16string(text), u"detail\t1");
    EXPECT_EQ(rvGetObjectUnderMouse(window, text, 32), 1);
    EXPECT_EQ(std::u16string(text), u"note\t1");
    EXPECT_EQ(rvGetObjectUnderMouse(window, nullptr, 32), RV_ERR_HANDLE);

    // A host program that sends mouse input moves the mouse.
    constexpr int x = 60, y = 30;
    rvWinProc(window, RV_INPUT_MOUSE_MOVE, 0, x + (y << 16));
    EXPECT_EQ(rvGetObjectUnderMouse(window, text, 32), 1);
    EXPECT_EQ(std::u16string(text), u"place\t2");

    // The clicked position can be queried while the event handler runs.
    static int32_t clickedRow, clickedColumn;
    DS_SetNotifyFunc(window, [](RVHandle control, uint32_t, uintptr_t wParam, intptr_t, void*) -> int32_t {
        if (wParam >> 16 != RV_EVENT_CLICKED) return 0;
        clickedRow = rvGetClickedRow(control);
        clickedColumn = rvGetClickedColumn(control);
        return 0;
    });
    rvWinProc(window, RV_INPUT_LEFT_DOWN, 0, x + (y << 16));
    EXPECT_EQ(clickedRow, 2);
    EXPECT_EQ(clickedColumn, 2);
    EXPECT_EQ(rvGetClickedRow(window), -1);
    DS_SetNotifyFunc(window, nullptr);

    EXPECT_EQ(rvTabSortCmp(window, u"n", u"place"), -10);
    EXPECT_EQ(rvTabSortCmp(window, u"note", u"place"), 1);
    EXPECT_LT(rvLBSortCmp(u"apple", u"Banana"), 0);

    std::int32_t row = 7, column = 7;
    EXPECT_EQ(rvGetRowColUnderPoint(window, 60, 30, &row, &column), 1);
    EXPECT_EQ(row, 2);
    EXPECT_EQ(column, 2);
    EXPECT_EQ(rvGetRowColUnderPoint(window, 110, 50, &row, &column), 1);
    EXPECT_EQ(row, 3);
    EXPECT_EQ(column, 0);
    EXPECT_EQ(rvGetRowColUnderPoint(window, 60, 100, &row, &column), 0);
    EXPECT_EQ(row, 0);
    EXPECT_EQ(rvIsPointOutsideEditCol(window, 60, 30), 0);
    EXPECT_EQ(rvIsPointOutsideEditCol(window, 110, 30), 1);

    RVPoint point{110, 50};
    EXPECT_EQ(rvClientToObject(window, u"Note", &point, 99), 0);
    EXPECT_EQ(point.x, 10);
    EXPECT_EQ(point.y, 50 - 1 - 40 - 5);
    EXPECT_EQ(rvClientToObject(window, u"nobody", &point, 1), RV_ERR_NAME);
}

TEST_F(WindowPositions, AreOnThePaperInAPreview) {
    std::int32_t row, column;
    const auto isOnRow = [&](int x, int y) {
        return rvGetRowColUnderPoint(window, x, y, &row, &column) == 1;
    };
    EXPECT_EQ(rvModify(window, u"rowvane.print.preview=yes rowvane.print.margin.left=60"), nullptr);
    EXPECT_FALSE(isOnRow(50, 60));
    EXPECT_TRUE(isOnRow(70, 60));
    EXPECT_EQ(column, 1);
}

TEST_F(WindowPositions, CanMoveObjectsToOtherBands) {
    EXPECT_EQ(rvPosition(window, u"NOTE", u"Foreground", 1), 0);
    EXPECT_EQ(describe(u"note.band"), u"foreground");
    EXPECT_EQ(rvPosition(window, u"note", u"header[3]", 0), 0);
    EXPECT_EQ(describe(u"note.band"), u"foreground");
    EXPECT_EQ(rvPosition(window, u"place", nullptr, 0), 0);
    EXPECT_EQ(describe(u"rowvane.objects"), u"id\ttown\tplace\tn\tnote");
    EXPECT_EQ(rvPosition(window, u"nobody", u"detail", 0), RV_ERR_HANDLE);
}

TEST_F(WindowPositions, FitColumnsToTheirTexts) {
    EXPECT_EQ(rvFitColumn(window, 2, 1, 0, nullptr), 0);
    const int narrow = widthOf(u"place.width");
    EXPECT_EQ(rvFitColumn(window, 2, 99, 0, u"xx"), 0);
    EXPECT_GT(widthOf(u"place.width"), 3 * narrow);
    EXPECT_EQ(rvFitColumn(window, 3, 1, 0, nullptr), RV_ERR_COLUMN);
    EXPECT_EQ(rvInfoGetRVWidth(window), 50 + widthOf(u"place.width"));
    EXPECT_EQ(rvGetExceedPageMessage(window), nullptr);
}

TEST_F(WindowPositions, RefuseHandlesWithoutAWindow) {
    RVHandle store =
        compileControl(u"release 10.5; rowvane(units=1) table(column=(type=long name=a dbname=\"a\"))");
    std::int32_t row, column;
    for (RVHandle handle : {store, RVHandle()}) {
        char16_t text[32];
        EXPECT_EQ(rvGetBandUnderMouse(handle, text, 32), RV_ERR_HANDLE);
        EXPECT_EQ(rvGetRowColUnderPoint(handle, 5, 5, &row, &column), 0);
        EXPECT_EQ(rvIsPointOutsideEditCol(handle, 5, 5), 0);
        EXPECT_EQ(rvStyleChange(handle, 0), RV_ERR_HANDLE);
    }
    EXPECT_EQ(rvGetProgram(nullptr), nullptr);
    EXPECT_EQ(rvGetProgram(window), control);
    rvFree(store);
}

TEST_F(WindowPositions, IncludeTheCurrentCell) {
    EXPECT_EQ(rvSetCurrentRowCol(window, 2, 2), 0);
    EXPECT_EQ(rvGetCurrentCol(window, 0), 2);
    EXPECT_EQ(std::u16string(reinterpret_cast<const char16_t*>(rvGetCurrentCol(window, 1))), u"place");
    EXPECT_EQ(rvSendMessage(window, RV_MSG_SET_TAB_ORDER, 2, 0), 20);
    EXPECT_EQ(rvGetCurrentCol(window, 0), 1);
    EXPECT_EQ(rvSetCurrentRowCol(window, INT32_MIN, 0), RV_ERR_ROW);
    EXPECT_EQ(rvSetRow(window, INT32_MIN), RV_ERR_ROW);

    EXPECT_EQ(rvExprValidate(window, u"id + len(town)"), 0);
    EXPECT_EQ(rvOleActivateItem(window, 1, 2, 0), RV_ERR_COLUMN);
    EXPECT_EQ(rvOleActivateItem(window, 4, 2, 0), RV_ERR_ROW);
}
