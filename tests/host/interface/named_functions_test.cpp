#include <gtest/gtest.h>

#include <string>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

// Functions that do the same as numbered messages, and functions without a message.

namespace {

std::u16string taken(char16_t* text) {
    std::u16string copy = text ? text : u"-";
    rvStgFree(nullptr, text);
    return copy;
}

class Functions : public testing::Test {
 protected:
    void SetUp() override {
        control = compileControl(uR"(
            release 10.5; rowvane(units=1) header(height=0) detail(height=20) footer(height=0)
            table(column=(type=char(10) name=region dbname="r" initial="N")
                column=(type=number name=amount dbname="a"))
            data("N",10 "S",5 "N",1234.5)
            column(name=place band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10)
            column(name=sum band=detail id=2 x="90" y="0" width="90" height="18" tabsequence=20
                format="#,##0.00")
            compute(name=twice band=detail expression="amount * 2" x="190" y="0" width="9" height="9"))");
    }
    void TearDown() override { rvFree(control); }

    std::u16string column(int32_t number) const {
        std::u16string values;
        for (int32_t row = 1; row <= rvRowCount(control); ++row) {
            char16_t text[20] = {};
            rvGetItemString(control, row, number, text, 20, RV_PRIMARY, 0);
            values.append(text).append(u";");
        }
        return values;
    }

    RVHandle control = nullptr;
};

}  // namespace

TEST_F(Functions, SortFilterInsertAndDelete) {
    EXPECT_EQ(rvSetSort(control, u"amount D"), 1);
    EXPECT_EQ(rvSort(control), 1);
    EXPECT_EQ(column(2), u"1234.5;10;5;");
    EXPECT_EQ(rvSetFilter(control, u"amount <"), RV_ERR_FAILED);
    EXPECT_EQ(rvSetFilter(control, u"amount < 100"), 0);
    EXPECT_EQ(rvFilter(control), 1);
    EXPECT_EQ(rvFilteredCount(control), 1);

    const int32_t id = rvRowToRowId(control, 2, RV_PRIMARY);
    EXPECT_EQ(rvInsertRow(control, 1), 1);
    EXPECT_EQ(rvRowIdToRow(control, id, RV_PRIMARY), 3);
    EXPECT_EQ(rvRowIdToRow(control, 0, RV_PRIMARY), -1);
    EXPECT_EQ(rvRowToRowId(control, 9, RV_PRIMARY), -1);
    EXPECT_EQ(rvRowToRowId(control, 1, 3), RV_ERR_HANDLE);
    EXPECT_EQ(rvDeleteRow(control, 3), 1);
    EXPECT_EQ(rvRowIdToRow(control, id, RV_PRIMARY), 0);
    EXPECT_EQ(column(1), u"N;N;");

    EXPECT_EQ(rvSelectRow(control, 2, 1), 0);
    EXPECT_EQ(rvGetSelectedRow(control, 0), 2);
    EXPECT_EQ(rvIsSelected(control, 1), 0);
    EXPECT_EQ(rvReset(control), 1);
    EXPECT_EQ(rvRowCount(control), 0);
    rvFree(control);
    EXPECT_EQ(rvRowCount(control), RV_ERR_HANDLE);
}

TEST_F(Functions, ReadAndChangeItemsOfAnyType) {
    char16_t text[20] = {};
    EXPECT_EQ(rvGetItemFormattedString(control, 3, 2, text, 20, RV_PRIMARY, nullptr), 0);
    EXPECT_EQ(std::u16string(text), u"1,234.50");
    EXPECT_EQ(rvGetItemFormattedLength(control, 3, 2, RV_PRIMARY, nullptr), 8);
    EXPECT_EQ(rvGetItemFormattedLength(control, 3, 2, RV_PRIMARY, u"0"), 4);
    EXPECT_EQ(rvGetItemTextLength(control, 3, 2, RV_PRIMARY, 0), 6);
    EXPECT_EQ(rvGetItemTextLength(control, 3, 1001, RV_PRIMARY, 0), RV_ERR_COLUMN);
    EXPECT_EQ(rvGetItemOrComputeTextLength(control, 3, 1001, RV_PRIMARY, 0), 4);
    EXPECT_EQ(rvGetItemOrComputeTextLength(control, 9, 1, RV_PRIMARY, 0), RV_ERR_ROW);

    RVDecimal decimal;
    ASSERT_EQ(rvDecimalFromText(u"7.25", &decimal), RV_DONE);
    EXPECT_EQ(rvSetItem(control, RV_DECIMAL, 1, 2, RV_PRIMARY, &decimal), 0);
    EXPECT_EQ(rvSetItemFromText(control, 2, 2, RV_PRIMARY, u"8"), 0);
    EXPECT_EQ(rvSetItemNull(control, 3, 2), 0);
    EXPECT_EQ(rvSetItemNull(control, 3, 1001), RV_ERR_COLUMN);
    EXPECT_EQ(column(2), u"7.25;8;;");
    EXPECT_EQ(rvIsItemNull(control, 3, 2, RV_PRIMARY, 0), 1);
    EXPECT_EQ(rvIsItemNull(control, 3, 1001, RV_PRIMARY, 0), 1);
    EXPECT_EQ(rvIsItemNull(control, 2, 2, RV_PRIMARY, 0), 0);
    EXPECT_EQ(rvIsItemNull(control, 2, 3, RV_PRIMARY, 0), RV_ERR_COLUMN);
    EXPECT_EQ(rvModifiedCount(control), 3);
}

TEST(Decimals, AreReadFromTextsAndWrittenBack) {
    const struct {
        const char16_t* text;
        int32_t answer;
        const char16_t* written;
    } cases[] = {{u"12.34", RV_DONE, u"12.34"}, {u"12.340", 0, u"12.34"}, {u"-0.5", RV_DONE, u"-0.5"},
                 {u"12.0", 0, u"12"},           {u"12", RV_DONE, u"12"},  {u"twelve", RV_ERR_FAILED, u""}};
    for (const auto& one : cases) {
        RVDecimal decimal;
        char16_t text[40];
        EXPECT_EQ(rvDecimalFromText(one.text, &decimal), one.answer) << testing::PrintToString(one.text);
        EXPECT_EQ(rvDecimalToText(&decimal, text, 40), *one.written ? RV_DONE : RV_ERR_NULL);
        EXPECT_EQ(std::u16string(text), one.written);
    }
    EXPECT_EQ(rvDecimalFromText(nullptr, nullptr), RV_ERR_HANDLE);
}

TEST_F(Functions, EditThePendingText) {
    RVHandle window = rvCreateWindow(nullptr, u"Regions", 0, 0, 0, 300, 200, nullptr, 0, nullptr, control);
    EXPECT_EQ(RV_Copy(window), -1);  // no editor is open
    EXPECT_EQ(RV_CanUndo(window), 0);

    ASSERT_EQ(rvSetCurrentRowCol(window, 1, 1), 0);
    ASSERT_EQ(rvSetCurrentText(window, u"North"), 0);
    EXPECT_EQ(RV_SelectText(window, 2, 3), 3);
    EXPECT_EQ(RV_SelectedStart(window), 2);
    EXPECT_EQ(taken(RV_SelectedText(window)), u"ort");
    EXPECT_EQ(RV_Cut(window), 3);
    EXPECT_EQ(RV_Position(window), 2);
    EXPECT_EQ(RV_SelectText(window, 3, 0), 0);
    EXPECT_EQ(RV_Paste(window), 3);
    EXPECT_EQ(taken(RV_TextLine(window)), u"Nhort");
    EXPECT_EQ(RV_LineCount(window), 1);
    EXPECT_EQ(RV_SelectedLine(window), 1);
    EXPECT_EQ(RV_Scroll(window, 1), 1);  // there is no other line
    EXPECT_EQ(RV_SelectText(window, 1, 9), 5);
    EXPECT_EQ(RV_ReplaceText(window, u"West"), 4);
    EXPECT_EQ(rvAcceptText(window), 1);
    EXPECT_EQ(column(1), u"West;S;N;");

    // The last row isn't visible.
    rvMoveWindow(window, 0, 0, 300, 30);
    ASSERT_EQ(rvSetCurrentRowCol(window, 3, 1), 0);
    ASSERT_EQ(rvSetCurrentText(window, u"South"), 0);
    EXPECT_EQ(RV_SelectText(window, 1, 9), 5);
    EXPECT_EQ(RV_ReplaceText(window, u"East"), 4);
    EXPECT_EQ(rvAcceptText(window), 1);
    EXPECT_EQ(column(1), u"West;S;East;");
    rvFree(window);
    EXPECT_EQ(RV_SelectedText(window), nullptr);
}

TEST(Tree, ExpandsAndCollapsesItsNodes) {
    RVHandle control = compileControl(uR"(
        release 10.5; rowvane(units=1 processing=8) detail(height=20)
        table(column=(type=char(9) name=region dbname="r") column=(type=long name=year dbname="y"))
        data("N",2003 "N",2004 "S",2003)
        group(level=1 by=("region") header.height=20 trailer.height=0)
        group(level=2 by=("year") header.height=20 trailer.height=0)
        tree(type=1 defaultexpandtolevel=2))");
    RVHandle window = rvCreateWindow(nullptr, u"Tree", 0, 0, 0, 300, 200, nullptr, 0, nullptr, control);
    EXPECT_EQ(rvIsExpanded(window, 1, 1), 1);
    EXPECT_EQ(rvCollapse(window, 1, 1), 1);
    EXPECT_EQ(rvIsExpanded(window, 2, 1), 0);  // the same node
    EXPECT_EQ(rvIsExpanded(window, 3, 1), 1);
    EXPECT_EQ(rvExpandTreeNodeRecursive(window, 1, 1), 1);
    EXPECT_EQ(rvCollapseTreeLevel(window, 2), 1);
    EXPECT_EQ(rvIsExpanded(window, 1, 2), 0);
    EXPECT_EQ(rvExpandAllTreeNodes(window), 1);
    EXPECT_EQ(rvIsExpanded(window, 1, 2), 1);
    EXPECT_EQ(rvSelectTreeNode(window, 3, 1, 1), 1);
    EXPECT_EQ(rvExpand(window, 9, 1), RV_ERR_HANDLE);
    rvFree(window);

    RVHandle table =
        compileControl(u"release 10.5; rowvane(units=1) table(column=(type=long name=a dbname=\"a\"))");
    EXPECT_EQ(rvExpand(table, 1, 1), RV_ERR_NO_TREE);
    EXPECT_EQ(rvIsExpanded(table, 1, 1), RV_ERR_NO_TREE);
    rvFree(table);
}
