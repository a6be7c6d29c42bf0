#include "expr/aggregate.h"

#include <gtest/gtest.h>

#include <array>
#include <span>

#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/expression.h"
#include "core/rowvane.h"
#include "data/aggregates.h"
#include "data/arrange.h"
#include "data/editing/item.h"
#include "data/editing/row_edit.h"
#include "data/exchange/sharing.h"
#include "platform/text/text.h"
#include "tests/data/data_fixture.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

std::unique_ptr<RVInstance> withRows(std::u16string_view rows) {
    auto instance = compileReport(withValues({rows}, uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=number name=v dbname="v")
            column=(type=char(9) name=t dbname="t")
            column=(type=decimal(2) name=d dbname="d")
            column=(type=date name=day dbname="day"))
        group(level=1 by=("t"))
        data({}))"));
    rvGroupsRecalc(*instance);
    return instance;
}

}  // namespace

TEST(Aggregates, SumUpRows) {
    constexpr const char16_t
        *fourRows = uR"(4,"b",1.50,2003-07-04 1,"B",2.25,null 3,"a",null,2003-07-05 2,null,1.00,null)",
        *pairs = uR"(1,"ab",1,null 2,"a",1,null 2,"a",2,null 3,"c",2,null 3,"c",3,null)",
        *large = u"10000000000000000,null,null,null 1,null,null,null -10000000000000000,null,null,null",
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
        // The variance of large numbers, such as meter readings, is exact.
        {fourRows, u"string(stdev(v + 1700000000), '0.000000')", 1, u"1.290994"},
        {fourRows, u"string(var(v / 10 + 100000000), '0.0000')", 1, u"0.0167"},
        {fourRows, u"large(t, v, 1)", 1, u"b"},
        {fourRows, u"small(v, v, 2)", 1, u"2"},
        // Names have their alphabetical order. Rows without a name are ignored.
        {fourRows, u"small(v, t, 1)", 1, u"3"},
        {fourRows, u"large(v, t, 4)", 1, u""},
        {fourRows, u"large(v, v, 0)", 1, u""},
        {pairs, u"mode(v)", 1, u"2"},
        {pairs, u"sum(v for all distinct v)", 1, u"6"},
        {pairs, u"sum(v for all distinct t)", 1, u"6"},
        {pairs, u"count(v for all distinct if(v = 1, 0.1 + 0.2, 0.3))", 1, u"1"},
        {pairs, u"count(v for all distinct t, d)", 1, u"5"},
        {pairs, u"sum(v for group 1)", 3, u"4"},
        {large, u"sum(v)", 1, u"1"},
        {large, u"cumulativesum(v)", 3, u"1"},
        {nothing, u"sum(v)", 1, u"0"},
        {nothing, u"count(v)", 1, u"0"},
        {nothing, u"avg(v)", 1, u""},
        {nothing, u"max(t)", 1, u""},
        {nothing, u"median(v)", 1, u""},
        {one, u"var(v)", 1, u"0"},
        {one, u"stdev(v)", 1, u"0"},
        {one, u"median(d)", 1, u"5"},
        // A result that isn't a number is neither the maximum nor the most frequent value.
        {fourRows, u"if(max(log(v - 2)) > 0.69, 1, 0)", 1, u"1"},
        {pairs, u"mode(if(v = 2, log(-1), v))", 1, u"3"},
        // This expression isn't evaluated for a graph.
        {fourRows, u"sum(v for graph)", 1, u""},
    };
    for (auto& [rows, expression, row, result] : cases)
        EXPECT_EQ(toUtf8(evaluateText(*withRows(rows), expression, row).value_or(u"no expression")),
                  toUtf8(result))
            << toUtf8(expression);
}

TEST(Aggregates, FollowChangesOfTheRows) {
    auto instance = withRows(uR"(1,"a",1,null 2,"a",1,null 5,"b",1,null)");
    EXPECT_EQ(evaluateText(*instance, u"sum(v for group 1)", 1), u"3");
    rvTableDeleteRow(*instance, 1, RVBuffer::Primary);
    EXPECT_EQ(evaluateText(*instance, u"sum(v for group 1)", 1), u"2");
    EXPECT_EQ(evaluateText(*instance, u"sum(v for group 1)", 2), u"5");
    EXPECT_EQ(evaluateText(*instance, u"cumulativesum(v)", 2), u"7");
}

TEST(Aggregates, UseTheSharedRowsOfAnotherControl) {
    auto owner = withRows(u"1,\"a\",1,null"), other = withRows(u"");
    ASSERT_EQ(shareData(*owner, *other), 0);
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

TEST(Aggregates, FollowGroupsThatAnotherControlHasSorted) {
    auto owner = withRows(uR"(1,"a",1,null 1,"a",1,null 5,"b",1,null)"), other = withRows(u"");
    ASSERT_EQ(shareData(*owner, *other), 0);
    owner->groups[0]->sort = *rvExprCompileSortKeys(*owner, u"sum(v for group 1) D");
    rvGroupsRecalc(*owner);
    EXPECT_EQ(numbersOf(*other, 1), (std::vector<double>{5, 1, 1}));
    EXPECT_EQ(evaluateText(*other, u"sum(v for group 1)", 1), u"5");
}

namespace {

// Creates rows with the ids 1 to `rows`.
std::unique_ptr<RVInstance> numbered(int rows, std::u16string_view objects) {
    auto instance = compileReport(withValues({objects}, uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=long name=id dbname="id") column=(type=number name=n dbname="n"))
        {})"));
    RowSet& set = instance->table->data();
    for (int id = 1; id <= rows; ++id) {
        set.primary.push_back(set.newRow());
        set.storeValue(*set.primary.back(), 1, id);
        set.storeValue(*set.primary.back(), 2, id);
    }
    arrangeRows(*instance);
    return instance;
}

std::u16string field(std::u16string_view name, std::u16string_view expression) {
    return withValues({name, expression}, uR"(
        compute(name={} band=detail x="0" y="0" width="9" height="9" expression="{}"))");
}

}  // namespace

// For many rows, the variance is combined from the variances of blocks.
TEST(Aggregates, ComputeTheVarianceOfManyRows) {
    constexpr int half = 20'000;
    auto instance = numbered(2 * half, u"");
    EXPECT_EQ(evaluateText(*instance, u"varp(if(id > 20000, 10, 0) for all)", 1), u"25");
}

TEST(Aggregates, ComputeOtherAggregatesThatTheyNeedFirst) {
    auto instance = numbered(4, field(u"part", u"id") + field(u"tot", u"sum(part for all)"));
    EXPECT_EQ(evaluateText(*instance, u"tot", 1), u"10");
    EXPECT_EQ(modifyProperties(*instance, u"part.expression=\"id*100/sum(id for all)\""), u"");
    EXPECT_EQ(evaluateText(*instance, u"tot", 1), u"100");
    // Each row evaluates a different sum.
    EXPECT_EQ(modifyProperties(*instance,
                               u"part.expression=\"number(describe(~\"evaluate('sum(id+~\" + string(id) + "
                               u"~\" for all)',1)~\"))\""),
              u"");
    EXPECT_EQ(evaluateText(*instance, u"tot", 1), u"80");
}

TEST(Aggregates, AreNullIfTheyDependOnThemselves) {
    // It doesn't matter which field is evaluated first. In the second report, x depends on y and z, z on y,
    // and y on x.
    const std::u16string two = field(u"s", u"0") + field(u"a", u"s + 1");
    const std::u16string three =
        field(u"x", u"0") + field(u"y", u"sum(x for all)") + field(u"z", u"sum(y for all)");
    for (const char16_t* first : {u"a", u"s", u"x", u"y", u"z"}) {
        for (int rows : {1, 3}) {
            const bool isShort = first[0] < u't';
            auto instance = numbered(rows, isShort ? two : three);
            EXPECT_EQ(
                modifyProperties(*instance, isShort ? u"s.expression=\"sum(a for all)\""
                                                    : u"x.expression=\"sum(y for all) + sum(z for all)\""),
                u"");
            EXPECT_EQ(evaluateText(*instance, first, 1), u"");
            for (const char16_t* name : {u"a", u"s", u"x", u"y", u"z"}) {
                if ((name[0] < u't') != isShort) continue;
                EXPECT_EQ(evaluateText(*instance, name, 1), u"") << toUtf8(first) << toUtf8(name) << rows;
            }
            rvItemSetTyped(*instance, {1, 1}, 7.0);
            EXPECT_EQ(evaluateText(*instance, first, 1), u"");
        }
    }
}

// There are more rows than fit into a block, so sums are combined from several blocks.
TEST(Aggregates, FollowTheChangeOfAnItem) {
    constexpr int rows = 40'000;
    auto instance = numbered(rows, u"group(level=1 by=(\"int(id / 25000)\"))");
    constexpr std::u16string_view sums[] = {u"sum(n for all)",           u"sum(n for group 1)",
                                            u"max(n for group 1)",       u"count(n for all)",
                                            u"string(avg(n), '0.0000')", u"cumulativesum(n)"};
    auto all = [&](RVInstance& report) {
        std::vector<std::u16string> texts;
        for (std::u16string_view sum : sums)
            for (int row : {100, 30'000}) texts.push_back(evaluateText(report, sum, row).value_or(u"?"));
        return texts;
    };
    all(*instance);
    for (int row : {1, 24'999, 30'000, rows}) {
        rvItemSetTyped(*instance, {row, 2}, row * 1000.5);
        const auto changed = all(*instance);
        instance->table->log.everythingChanged();
        EXPECT_EQ(changed, all(*instance)) << row;
    }
}

TEST(Aggregates, CoverTheRowsOfAnObject) {
    auto instance = numbered(5, u"");
    constexpr std::array<std::int32_t, 3> odd{4, 2, 0};
    {
        const ObjectRows point(*instance, odd);
        EXPECT_EQ(evaluateText(*instance, u"sum(id for graph)", 1), u"9");
        EXPECT_EQ(evaluateText(*instance, u"first(id for object) + count(id for crosstab)", 1), u"8");
        EXPECT_EQ(evaluateText(*instance, u"cumulativesum(id for graph)", 3), u"8");
        const ObjectRows other(*instance, std::span(odd).first(1));
        EXPECT_EQ(evaluateText(*instance, u"sum(id for graph)", 1), u"5");
    }
    EXPECT_EQ(evaluateText(*instance, u"sum(id for graph)", 1), u"");
}
