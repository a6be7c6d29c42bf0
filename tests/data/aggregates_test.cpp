#include "expr/aggregate.h"

#include <gtest/gtest.h>

#include "core/compile.h"
#include "core/describe.h"
#include "core/expression.h"
#include "core/rowvane.h"
#include "data/arrange.h"
#include "data/row_edit.h"
#include "data/sharing.h"
#include "platform/text/text.h"
#include "tests/data/data_fixture.h"

using namespace rowvane;

namespace {

std::unique_ptr<RVInstance> withRows(std::u16string_view rows) {
    std::u16string fault;
    auto instance = rvCompile(
        u"release 10.5; rowvane(units=1) detail(height=20)\n"
        u"table(column=(type=number name=v dbname=\"v\")\n"
        u" column=(type=char(9) name=t dbname=\"t\")\n"
        u" column=(type=decimal(2) name=d dbname=\"d\")\n"
        u" column=(type=date name=day dbname=\"day\"))\n"
        u"group(level=1 by=(\"t\")) data(" +
            std::u16string(rows) + u")",
        &fault);
    EXPECT_TRUE(instance) << toUtf8(fault);
    rvGroupsRecalc(*instance);
    return instance;
}

}  // namespace

TEST(Aggregates, SumUpRows) {
    constexpr const char16_t
        *fourRows = u"4,\"b\",1.50,2003-07-04 1,\"B\",2.25,null 3,\"a\",null,2003-07-05 2,null,1.00,null",
        *pairs = u"1,\"ab\",1,null 2,\"a\",1,null 2,\"a\",2,null 3,\"c\",2,null 3,\"c\",3,null",
        *nothing = u"null,null,null,null null,null,null,null", *one = u"5,\"x\",5,2003-07-04";
    struct Case {
        const char16_t *rows, *expression;
        int row;
        const char16_t* result;
    } cases[] = {
        {fourRows, u"sum(v)", 1, u"10"},
        {fourRows, u"avg(v)", 1, u"2.5"},
        {fourRows, u"median(v)", 1, u"2.5"},
        {fourRows, u"mode(v)", 1, u""},
        {fourRows, u"count(t)", 1, u"3"},
        {fourRows, u"sum(d)", 1, u"4.75"},
        {fourRows, u"max(t)", 1, u"b"},
        {fourRows, u"min(t)", 1, u"B"},
        {fourRows, u"last(t)", 1, u"a"},
        {fourRows, u"cumulativesum(v)", 3, u"8"},
        {fourRows, u"string(max(day), 'yyyy-mm-dd')", 1, u"2003-07-05"},
        {fourRows, u"string(var(v), '0.000')", 1, u"1.667"},
        {fourRows, u"varp(v)", 1, u"1.25"},
        {fourRows, u"large(t, v, 1)", 1, u"b"},
        {fourRows, u"small(v, v, 2)", 1, u"2"},
        // By the order in which people sort names, without those that have none.
        {fourRows, u"small(v, t, 1)", 1, u"3"},
        {fourRows, u"large(v, t, 4)", 1, u""},
        {fourRows, u"large(v, v, 0)", 1, u""},
        {pairs, u"mode(v)", 1, u"2"},
        {pairs, u"sum(v for all distinct v)", 1, u"6"},
        {pairs, u"sum(v for all distinct t)", 1, u"6"},
        {pairs, u"count(v for all distinct t, d)", 1, u"5"},
        {pairs, u"sum(v for group 1)", 3, u"4"},
        {nothing, u"sum(v)", 1, u"0"},
        {nothing, u"count(v)", 1, u"0"},
        {nothing, u"avg(v)", 1, u""},
        {nothing, u"max(t)", 1, u""},
        {nothing, u"median(v)", 1, u""},
        {one, u"var(v)", 1, u"0"},
        {one, u"stdev(v)", 1, u"0"},
        {one, u"median(d)", 1, u"5"},
    };
    for (auto& [rows, expression, row, result] : cases)
        EXPECT_EQ(toUtf8(evaluateText(*withRows(rows), expression, row).value_or(u"no expression")),
                  toUtf8(result))
            << toUtf8(expression);
}

TEST(Aggregates, FollowChangesOfTheRows) {
    auto instance = withRows(u"1,\"a\",1,null 2,\"a\",1,null 5,\"b\",1,null");
    EXPECT_EQ(evaluateText(*instance, u"sum(v for group 1)", 1), u"3");
    rvTableDeleteRow(*instance, 1, RVBuffer::Primary);
    EXPECT_EQ(evaluateText(*instance, u"sum(v for group 1)", 1), u"2");
    EXPECT_EQ(evaluateText(*instance, u"sum(v for group 1)", 2), u"5");
    EXPECT_EQ(evaluateText(*instance, u"cumulativesum(v)", 2), u"7");
}

TEST(Aggregates, FollowTheRowsOfAnotherControl) {
    auto owner = withRows(u"1,\"a\",1,null"), other = withRows(u"");
    ASSERT_EQ(rvShareData(*owner, *other), 0);
    EXPECT_EQ(other->table->currentRow, 0);
    RowSet& rows = owner->table->data();
    for (double value : {2, 5}) {
        rows.primary.push_back(rows.newRow());
        rows.storeValue(*rows.primary.back(), 1, value);
        rows.storeValue(*rows.primary.back(), 2, value == 2 ? u"a" : u"b");
    }
    arrangeRows(*owner);
    EXPECT_EQ(evaluateText(*other, u"sum(v for group 1)", 1), u"3");
    EXPECT_EQ(evaluateText(*other, u"sum(v for group 1)", 3), u"5");
}

TEST(Aggregates, FindGroupsAgainWhenTheirOwnerSortsThem) {
    auto owner = withRows(u"1,\"a\",1,null 1,\"a\",1,null 5,\"b\",1,null"), other = withRows(u"");
    ASSERT_EQ(rvShareData(*owner, *other), 0);
    owner->groups[0]->sort = *rvExprCompileSortKeys(*owner, u"sum(v for group 1) D");
    rvGroupsRecalc(*owner);
    EXPECT_EQ(numbersOf(*other, 1), (std::vector<double>{5, 1, 1}));
    EXPECT_EQ(evaluateText(*other, u"sum(v for group 1)", 1), u"5");
}
