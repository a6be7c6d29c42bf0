/*
 * Checks the conversion between a result set, which is a struct of function pointers, and a
 * control, in both directions. A small in-memory table supplies the callbacks that
 * rvResultSetSyntaxWrite reads to build a control. rvResultSetCreate then wraps that control as a
 * result set, which is queried directly and written out once more. The second test writes into an
 * existing window and compares a read that fails partway with one that succeeds.
 */
#include "rowvane/result_set.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/support/compile_control.h"

namespace {

// Frees the text with rvStgFree after copying it, so pass only strings the caller owns. Null
// becomes "-", which keeps it distinct from an empty string in comparisons.
std::u16string taken(char16_t* text) {
    std::u16string copy = text ? text : u"-";
    rvStgFree(nullptr, text);
    return copy;
}

// The rows of a host program. If `breaksOff` is true, the last row can't be read.
struct OwnRows : RVResultSet {
    int32_t rows = 2;
    bool breaksOff = false;
};
// The callbacks that read `rows` or `breaksOff` cast the set down to OwnRows, so this table must
// only be used as the base of an OwnRows. Bodies such as `*count = 3, 0` store the result first
// and then return 0 for success.
const RVResultSet ownFunctions = {
    .size = sizeof(RVResultSet),
    .GetRowCount = [](RVResultSet* set,
                      int32_t* count) { return *count = static_cast<OwnRows*>(set)->rows, 0; },
    .GetColumnCount = [](RVResultSet*, int32_t* count) { return *count = 3, 0; },
    .GetColumnMetadata =
        [](RVResultSet*, int32_t column, const char16_t** name, int32_t* type, int32_t* width) {
            *name = column == 1 ? u"emp.9 x" : column == 2 ? u"column" : nullptr;
            *type = column == 1 ? RV_DECIMAL : column == 2 ? RV_TEXT : RV_BOOLEAN;
            *width = column == 1 ? 2 : 12;
            return 0;
        },
    .GetString =
        [](RVResultSet* set, int32_t row, int32_t, const char16_t** text) {
            const auto& own = *static_cast<OwnRows*>(set);
            *text = row == 1 ? u"a \"quoted\" text" : nullptr;
            // With two rows, row 1 still succeeds and row 2 returns -1, so the failure comes after
            // some data has been read.
            return own.breaksOff && row == own.rows ? -1 : 0;
        },
    .GetDateTime = [](RVResultSet*, int32_t, int32_t, RVDateTime*, int32_t*) { return -1; },
    .GetDate = [](RVResultSet*, int32_t, int32_t, RVDateTime*, int32_t*) { return -1; },
    .GetTime = [](RVResultSet*, int32_t, int32_t, RVDateTime*, int32_t*) { return -1; },
    .GetDouble = [](RVResultSet*, int32_t row, int32_t, double* value, int32_t*) { return *value = row, 0; },
    .GetDecimal = [](RVResultSet*, int32_t, int32_t, RVDecimal* value,
                     int32_t*) { return rvDecimalFromText(u"1.25", value), 0; }};

}  // namespace

TEST(ResultSets, CanBeConvertedToControlsAndBack) {
    OwnRows rows{ownFunctions};
    RVHandle control = nullptr;
    ASSERT_EQ(rvResultSetSyntaxWrite(nullptr, &rows, &control), 0);
    // "emp.9 x" becomes the name c_x but survives as dbname, "column" becomes column_c, and the
    // null name of column 3 becomes col3.
    EXPECT_EQ(taken(rvDescribe(control, u"#1.name #1.coltype #1.dbname #2.name #3.name #3.coltype")),
              u"c_x\ndecimal(2)\nemp.9 x\ncolumn_c\ncol3\nnumber");
    EXPECT_EQ(rvRowCount(control), 2);
    // The third column holds the row number from GetDouble; the null text in row 2 leaves an empty
    // field between the tabs.
    EXPECT_EQ(taken(rvDescribe(control, u"rowvane.data")), u"1.25\ta \"quoted\" text\t1\r\n1.25\t\t2");

    RVResultSet* out = nullptr;
    ASSERT_EQ(rvResultSetCreate(control, RV_PRIMARY, &out), 0);
    int32_t count = 0, type = 0, width = 0, isNull = 9;
    const char16_t* name = nullptr;
    EXPECT_EQ(out->GetColumnMetadata(out, 1, &name, &type, &width), 0);
    EXPECT_EQ(std::u16string(name), u"c_x");
    EXPECT_EQ(type, RV_DECIMAL);
    EXPECT_EQ(width, 2);
    EXPECT_EQ(out->GetColumnMetadata(out, 4, &name, &type, &width), RV_ERR_HANDLE);
    double value = 5;
    // The column contains text, so `value` stays unchanged.
    EXPECT_EQ(out->GetDouble(out, 1, 2, &value, &isNull), 0);
    EXPECT_EQ(value, 5);
    // Starts non-null so that the null check below proves the call wrote to it.
    const char16_t* text = u"";
    EXPECT_EQ(out->GetString(out, 2, 2, &text), 0);
    EXPECT_EQ(text, nullptr);

    // A copy contains the same rows.
    RVHandle copy = nullptr;
    ASSERT_EQ(rvResultSetSyntaxWrite(nullptr, out, &copy), 0);
    EXPECT_EQ(taken(rvDescribe(copy, u"rowvane.data")), taken(rvDescribe(control, u"rowvane.data")));
    rvFree(copy);
    // Freed before `out` on purpose: the result set outlives its control, its calls then return
    // errors, and it still needs its own Release.
    rvFree(control);
    EXPECT_EQ(out->GetRowCount(out, &count), RV_ERR_FAILED);
    EXPECT_EQ(out->GetString(out, 1, 2, &text), RV_ERR_HANDLE);
    out->Release(out);
}

TEST(ResultSets, ReplaceAControlCompletelyOrNotAtAll) {
    RVHandle control = compileControl(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id"))
        data(1 2 3))");
    RVHandle window = rvCreateWindow(nullptr, u"Rows", 0, 0, 0, 300, 200, nullptr, 0, nullptr, control);
    OwnRows rows{ownFunctions};
    rows.breaksOff = true;
    RVHandle made = nullptr;
    // The failure at row 2 must leave `made` null and the window with its three original rows.
    EXPECT_EQ(rvResultSetSyntaxWrite(window, &rows, &made), RV_ERR_HANDLE);
    EXPECT_EQ(made, nullptr);
    EXPECT_EQ(rvRowCount(window), 3);
    rows.breaksOff = false;
    EXPECT_EQ(rvResultSetSyntaxWrite(window, &rows, &made), 0);
    EXPECT_EQ(made, window);
    EXPECT_EQ(rvRowCount(window), 2);
    // The successful write invalidates the old control's handle, so only the window is freed at
    // the end.
    EXPECT_EQ(rvRowCount(control), RV_ERR_HANDLE);
    EXPECT_EQ(rvResultSetCreate(control, RV_PRIMARY, nullptr), RV_ERR_HANDLE);
    rvFree(window);
}
