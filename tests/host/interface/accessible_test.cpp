#include "rowvane/accessible.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "rowvane/desktop.h"
#include "tests/support/compile_control.h"

namespace {

// Two rows with a check box, radio buttons and a button, below a title.
constexpr const char16_t* definition = uR"(
    release 10.5; rowvane(units=1) header(height=20) detail(height=40) footer(height=0)
    table(column=(type=char(1) name=paid dbname="paid")
        column=(type=char(1) name=way dbname="way" values="&Air~ta/Sea~ts/Road~tr")
        column=(type=char(9) name=code dbname="code"))
    data("y","a","secret","n","s","more")
    text(band=header name=title text="&Orders" x="0" y="0" width="90" height="16")
    rectangle(band=detail x="0" y="0" width="9" height="9" brush.hatch="6" brush.color="255" pen.style="0"
        pen.width="1" pen.color="0")
    column(band=detail id=1 x="0" y="0" width="90" height="16" tabsequence=10 checkbox.text="&Paid"
        checkbox.on="y" checkbox.off="n" accessibledescription="Whether the money came")
    column(band=detail id=2 name=way x="100" y="0" width="90" height="40" tabsequence=20
        radiobuttons.columns=1)
    column(band=detail id=3 name=code x="200" y="0" width="90" height="16" tabsequence=30 edit.password=yes)
    button(band=detail name=b text="Next" action="4" x="300" y="0" width="50" height="16"))";

class AccessibleReport : public testing::Test {
 protected:
    void SetUp() override {
        control = compileControl(definition);
        window = rvCreateWindow(nullptr, u"&Sales", RV_STYLE_VISIBLE, 0, 0, 400, 300, nullptr, 0, nullptr,
                                control);
        report = QF_CreateRowvaneAccessible(window);
        ASSERT_NE(report, nullptr);
    }
    void TearDown() override { rvFree(control); }

    std::u16string text(std::int64_t child, std::int32_t kind) const {
        char16_t* found = report->text(window, child, 0, kind);
        const std::u16string answer = found ? found : u"";
        rvStgFree(control, found);
        return answer;
    }

    RVHandle control = nullptr, window = nullptr;
    const RVAccessible* report = nullptr;
};

}  // namespace

TEST_F(AccessibleReport, DescribesEachChild) {
    EXPECT_EQ(text(0, RV_ACCESSIBLE_NAME), u"Sales");
    EXPECT_EQ(text(0, RV_ACCESSIBLE_SHORTCUT), u"Alt+S");
    ASSERT_EQ(report->count(window, 0), 1 + 2 * 6);
    const struct {
        std::int64_t child;
        std::int32_t role, state;
        const char16_t *name, *value, *shortcut, *action;
    } cases[] = {
        {1, RV_ROLE_STATIC_TEXT, 0, u"title", u"Orders", u"", u""},
        {2, RV_ROLE_CHECK_BUTTON, RV_STATE_CHECKED, u"Paid", u"", u"Alt+P", u"Uncheck"},
        {3, RV_ROLE_RADIO_BUTTON, RV_STATE_CHECKED, u"Air", u"", u"Alt+A", u"Check"},
        {4, RV_ROLE_RADIO_BUTTON, 0, u"Sea", u"", u"", u"Check"},
        {6, RV_ROLE_TEXT, RV_STATE_PROTECTED, u"code", u"******", u"", u""},
        {7, RV_ROLE_PUSH_BUTTON, 0, u"Next", u"", u"", u"Press"},
        {8, RV_ROLE_CHECK_BUTTON, 0, u"Paid", u"", u"Alt+P", u"Check"},
        {10, RV_ROLE_RADIO_BUTTON, RV_STATE_CHECKED, u"Sea", u"", u"", u"Check"},
    };
    for (const auto& [child, role, state, name, value, shortcut, action] : cases) {
        EXPECT_EQ(report->role(window, child, 0), role) << child;
        EXPECT_EQ(report->state(window, child, 0), state) << child;
        EXPECT_EQ(text(child, RV_ACCESSIBLE_NAME), name) << child;
        EXPECT_EQ(text(child, RV_ACCESSIBLE_VALUE), value) << child;
        EXPECT_EQ(text(child, RV_ACCESSIBLE_SHORTCUT), shortcut) << child;
        EXPECT_EQ(text(child, RV_ACCESSIBLE_ACTION), action) << child;
    }
    EXPECT_EQ(text(2, RV_ACCESSIBLE_DESCRIPTION), u"Whether the money came");
}

TEST_F(AccessibleReport, PerformsTheActionOfAClick) {
    EXPECT_EQ(report->act(window, 8, 0), 0);
    EXPECT_EQ(report->state(window, 8, 0), RV_STATE_CHECKED);
    EXPECT_EQ(report->act(window, 11, 0), 0);
    EXPECT_EQ(report->state(window, 10, 0), 0);
    char16_t value[4] = {};
    EXPECT_EQ(rvGetItemString(control, 2, 2, value, 4, RV_PRIMARY, 0), 0);
    EXPECT_EQ(std::u16string(value), u"r");
    EXPECT_EQ(report->act(window, 1, 0), -1);
}

TEST_F(AccessibleReport, FindsChildrenByPositionFocusAndTabOrder) {
    RVRect place;
    ASSERT_EQ(report->place(window, 8, &place), 0);
    EXPECT_EQ(report->childAt(window, place.left + 1, place.top + 1), 8);
    EXPECT_EQ(report->childAt(window, 395, 295), 0);
    EXPECT_EQ(report->navigate(window, RV_WAY_FIRST, 7), 2);
    EXPECT_EQ(report->navigate(window, RV_WAY_LAST, 1), 12);
    EXPECT_EQ(report->navigate(window, RV_WAY_NEXT, 2), 3);
    EXPECT_EQ(report->navigate(window, RV_WAY_NEXT, 12), 0);  // this is the last child in the tab order
    EXPECT_EQ(report->navigate(window, RV_WAY_PREVIOUS, 12), 9);
    rvSetCurrentRowCol(control, 2, 1);
    EXPECT_EQ(report->childWithFocus(window), 8);
}

TEST_F(AccessibleReport, OffersTheEntriesOfLists) {
    rvFree(control);
    control = compileControl(uR"(
        release 10.5; rowvane(units=1) detail(height=60)
        table(column=(type=char(1) name=town dbname="t" values="Oslo~to/Rome~tr")
            column=(type=char(1) name=way dbname="w" values="Air~ta/Sea~ts/Road~tr")
            column=(type=char(1) name=mark dbname="m"))
        data("r","s","x")
        column(band=detail id=1 name=town x="0" y="0" width="90" height="16" tabsequence=10 ddlb.limit=0)
        column(band=detail id=2 name=way x="100" y="0" width="90" height="40" tabsequence=20
            radiobuttons.columns=2)
        column(band=detail id=3 name=mark x="200" y="0" width="90" height="16" tabsequence=32766))");
    window = rvCreateWindow(nullptr, u"", RV_STYLE_VISIBLE, 0, 0, 400, 300, nullptr, 0, nullptr, control);
    EXPECT_EQ(report->count(window, 1), 2);
    EXPECT_EQ(report->state(window, 1, 1), RV_STATE_INVISIBLE);
    EXPECT_EQ(report->act(window, 1, 1), -1);  // it is closed
    ASSERT_EQ(report->act(window, 1, 0), 0);
    EXPECT_EQ(text(1, RV_ACCESSIBLE_ACTION), u"Close");
    EXPECT_EQ(report->state(window, 1, 2), RV_STATE_SELECTED);
    EXPECT_EQ(report->role(window, 1, 3), -1);
    EXPECT_EQ(report->act(window, 1, 1), 0);
    EXPECT_EQ(text(1, RV_ACCESSIBLE_VALUE), u"Oslo");
    EXPECT_EQ(text(1, RV_ACCESSIBLE_ACTION), u"Open");

    // The accessible name of the column precedes the text of each button, so that the names differ.
    EXPECT_EQ(text(4, RV_ACCESSIBLE_NAME), u"Road");
    EXPECT_EQ(rvModify(control, u"way.accessiblename=\"Way\""), nullptr);
    EXPECT_EQ(text(4, RV_ACCESSIBLE_NAME), u"Way: Road");

    // The buttons fill the first column from top to bottom, then the second one.
    RVRect place;
    ASSERT_EQ(report->place(window, 4, &place), 0);
    EXPECT_EQ(std::vector({place.left, place.top, place.right, place.bottom}),
              std::vector({145, 1, 190, 21}));
    EXPECT_EQ(report->act(window, 4, 0), 0);
    EXPECT_EQ(report->state(window, 4, 0), RV_STATE_CHECKED);
    EXPECT_EQ(report->state(window, 5, 0), RV_STATE_READ_ONLY);  // the tab key doesn't reach this column
}

// The first two rows are side by side, the third one is below them.
TEST_F(AccessibleReport, EachChildHasTheStateOfItsOwnRow) {
    rvFree(control);
    control = compileControl(uR"(
        release 10.5; rowvane(units=1 rows_per_detail=2) detail(height=20)
        table(column=(type=char(1) name=a dbname="a"))
        data("n", "y", "n")
        column(band=detail id=1 name=x1 x="0" y="0" width="50" height="16" tabsequence=10 checkbox.text=""
            checkbox.on="y" checkbox.off="n")
        column(band=detail id=1 name=x2 x="60" y="0" width="50" height="16" tabsequence=20 row_in_detail=2
            checkbox.text="" checkbox.on="y" checkbox.off="n"))");
    window = rvCreateWindow(nullptr, u"", RV_STYLE_VISIBLE, 0, 0, 400, 300, nullptr, 0, nullptr, control);
    ASSERT_EQ(report->count(window, 0), 3);
    const auto states = [&] {
        std::vector<bool> checked;
        for (int child : {1, 2, 3}) checked.push_back(report->state(window, child, 0) & RV_STATE_CHECKED);
        return checked;
    };
    EXPECT_EQ(states(), (std::vector{false, true, false}));
    EXPECT_EQ(report->act(window, 2, 0), 0);
    EXPECT_EQ(report->act(window, 3, 0), 0);
    EXPECT_EQ(states(), (std::vector{false, false, true}));
}

TEST_F(AccessibleReport, DescribesTheFieldsOfADialog) {
    using Test = AccessibleReport_DescribesTheFieldsOfADialog_Test;
    RVDesktop desktop{.size = sizeof desktop, .context = this};
    desktop.runDialog = [](void* self, RVHandle dialog) {
        auto& test = *static_cast<Test*>(self);
        test.window = dialog;
        test.report = QF_CreateRowvaneAccessible(dialog);
        ASSERT_NE(test.report, nullptr);
        const struct {
            std::int64_t child;
            std::int32_t role;
            const char16_t *name, *value, *action;
        } cases[] = {
            {1, RV_ROLE_TEXT, u"", u"way = 'a'", u""},
            {4, RV_ROLE_PUSH_BUTTON, u"Verify", u"", u"Press"},
            {12, RV_ROLE_STATIC_TEXT, u"Functions:", u"Functions:", u""},
            {15, RV_ROLE_COMBO_BOX, u"Columns:", u"", u""},
        };
        for (const auto& [child, role, name, value, action] : cases) {
            EXPECT_EQ(test.report->role(dialog, child, 0), role) << child;
            EXPECT_EQ(test.text(child, RV_ACCESSIBLE_NAME), name) << child;
            EXPECT_EQ(test.text(child, RV_ACCESSIBLE_VALUE), value) << child;
            EXPECT_EQ(test.text(child, RV_ACCESSIBLE_ACTION), action) << child;
        }
        EXPECT_EQ(test.report->count(dialog, 0), 15);
        EXPECT_EQ(test.report->childWithFocus(dialog), 1);
        std::int32_t start = 0, end = 0;
        EXPECT_EQ(test.report->selection(dialog, &start, &end), 0);
        EXPECT_EQ(end, 9);
        EXPECT_EQ(test.report->act(dialog, 3, 0), 0);  // "Cancel"
    };
    rvSetDesktop(&desktop);
    EXPECT_EQ(rvModify(control, u"rowvane.table.filter=\"way = 'a'\""), nullptr);
    rvRunAction(control, RV_ACTION_FILTER);
    EXPECT_EQ(QF_CreateRowvaneAccessible(window), nullptr) << "the dialog is closed";
    rvSetDesktop(nullptr);
}

TEST_F(AccessibleReport, ReturnsErrorsForWhatNoLongerExists) {
    RVRect place;
    EXPECT_EQ(report->role(window, 14, 0), -1);
    EXPECT_EQ(report->place(window, -3, &place), -1);
    rvFree(control);
    EXPECT_EQ(report->count(window, 0), -5);
    EXPECT_EQ(report->text(window, 2, 0, RV_ACCESSIBLE_NAME), nullptr);
    EXPECT_EQ(QF_CreateRowvaneAccessible(window), nullptr);
}
