/*
 * Checks the text that describeProperties returns for evaluate requests, which pair an expression
 * with a row number. The cases run in turn on one compiled instance, whose four rows they only
 * read.
 */
#include <gtest/gtest.h>

#include "core/definition/describe.h"
#include "core/rows/table_block.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"

using namespace rowvane;

namespace {

// Creates the rows 1 "a", 2 "b", 3 "c", and one without a number.
std::unique_ptr<RVInstance> report() {
    auto instance = compileReport(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id") column=(type=char(10) name=nm dbname="nm")))");
    RowSet& rows = instance->table->rows();
    for (int i = 1; i <= 4; ++i) {
        RVRowRecord* row = rows.newRow();
        if (i < 4) rows.storeValue(*row, 1, i);
        // The backquote comes just before 'a' in the character table, so i = 1 gives "a" and i = 4
        // gives "d".
        char16_t name = static_cast<char16_t>(u'`' + i);
        rows.storeValue(*row, 2, std::u16string_view(&name, 1));
        // The order of these calls sets the row numbers that the requests use.
        rows.primary.push_back(row);
    }
    return instance;
}

}  // namespace

TEST(ExpressionText, IsReturnedForEvaluateRequests) {
    auto instance = report();
    // Row numbers out of range are clamped: 99 becomes 4 and 0 becomes 1. An index such as id[1]
    // is relative, so from row 3 it reads the null id of row 4. For percent, row 3 gives 3 / 6 *
    // 600 = 300.
    constexpr std::pair<const char16_t*, const char*> cases[] = {
        {u"evaluate('string(getrow())+\"/\"+string(rowcount())', 99)", "4/4"},
        {u"evaluate('string(getrow())+\"/\"+string(rowcount())', 0)", "1/4"},
        {u"evaluate('sum(id for all)', 1)", "6"},
        {u"evaluate('cumulativesum(id for all)', 3)", "6"},
        {u"evaluate('percent(id for all)*600', 3)", "300"},
        {u"evaluate('isnull(id[1])', 3)", "true"},
        {u"evaluate('isnull(id[1])', 2)", "false"},
        {u"evaluate('(-8)^(1/3)', 1)", "-2"},
        {u"evaluate('1/0', 1)", ""},
        {u"evaluate('nm', 2)", "b"},
        {u"evaluate('2004-01-31', 1)", "01/31/2004"},
        {u"evaluate('12:30:00:250000', 1)", "12:30:00:25"},
        {u"evaluate('datetime(2004-01-31, 12:30:00:250000)', 1)", "01/31/2004 12:30:00:25"},
        {u"evaluate('describe(\"evaluate(~'id + 1~', 2)\")', 1)", "3"},
        {u"evaluate('nosuch', 1)", "!"},
    };
    for (auto& [request, answer] : cases) EXPECT_EQ(toUtf8(describeProperties(*instance, request)), answer);
}
