#include "data/sort.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "core/expression.h"
#include "platform/text/text.h"
#include "tests/data/data_fixture.h"

using namespace rowvane;
using testing::ElementsAre;

namespace {

using Type = RVColumnType;

struct Sort : testing::Test {
    DataFixture control{{.name = u"id", .type = Type::Long},
                        {.name = u"name"},
                        {.name = u"amount", .type = Type::Number},
                        {.name = u"day", .type = Type::Date},
                        {.name = u"price", .type = Type::Decimal, .length = 2}};

    std::vector<double> sortedBy(std::u16string_view keys) {
        auto compiled = rvExprCompileSortKeys(control, keys);
        EXPECT_TRUE(compiled) << toUtf8(keys);
        control.table->source.sort = *compiled;
        rvTableResort(control);
        return numbersOf(control, 1);
    }
};

}  // namespace

TEST_F(Sort, UsesTheKeysInTheirOrderAndPutsNullsFirst) {
    auto day = [](int day) { return shrDateTimeMake(2003, 7, day); };
    control.addRow({1, u"Miller", 2.0, day(4), shrDecimalFromText(u"1.50")});
    control.addRow({2, {}, 1.0, {}, shrDecimalFromText(u"1.5")});
    control.addRow({3, u"miller", {}, day(2), {}});
    control.addRow({4, u"\u00C9mile", -1.0, day(3), shrDecimalFromText(u"-7")});

    struct Case {
        const char16_t* keys;
        std::vector<double> order;
    } cases[] = {
        {u"name A", {2, 4, 3, 1}},
        {u"name D", {2, 1, 3, 4}},
        {u"amount A", {3, 4, 2, 1}},
        {u"amount D", {3, 1, 2, 4}},
        {u"day D", {2, 1, 4, 3}},
        {u"price A, id D", {3, 4, 2, 1}},
        {u"upper(name) A, amount D", {2, 4, 3, 1}},
    };
    for (auto& [keys, order] : cases) {
        sortedBy(u"id A");
        EXPECT_EQ(sortedBy(keys), order) << toUtf8(keys);
    }
}

TEST_F(Sort, TreatsEquivalentValuesAsEqual) {
    control.addRow({1, {}, 0.1 + 0.2});
    control.addRow({2, {}, 0.3});
    control.addRow({3, {}, 0.1 + 0.2});
    EXPECT_THAT(sortedBy(u"amount A, id D"), ElementsAre(3, 2, 1));
    EXPECT_THAT(sortedBy(u"if(id = 2, datetime(2003-07-04), 2003-07-04) A, id A"), ElementsAre(1, 2, 3));
}

// Sorting many texts with long common beginnings takes several passes.
TEST_F(Sort, AgreesWithTheComparisonOfTexts) {
    std::mt19937 random(5);
    const std::u16string parts[] = {u"a", u"A", u"b",      u"\u00E9",   u"e\u0301",
                                    u"1", u" ", u"\u4E00", u"customer "};
    std::vector<std::u16string> names;
    for (int i = 0; i < 2000; ++i) {
        std::u16string name = u"The customer ";
        for (unsigned n = random() % 12; n > 0; --n) name += parts[random() % std::size(parts)];
        names.push_back(name);
        control.addRow({i, name});
    }
    for (bool codeOrder : {false, true}) {
        control.table->source.sort = *rvExprCompileSortKeys(control, codeOrder ? u"name S" : u"name A");
        ASSERT_EQ(control.table->source.sort[0].codeOrder, codeOrder);
        rvTableResort(control);
        std::vector<std::u16string> expected = names;
        std::stable_sort(expected.begin(), expected.end(),
                         [&](auto& a, auto& b) { return codeOrder ? a < b : compareUserOrder(a, b) < 0; });
        for (int i = 0; i < 2000; ++i)
            ASSERT_EQ(control.table->text(*control.table->row(i), 2), expected[i]) << codeOrder << " " << i;
    }
}

TEST_F(Sort, OrdersTextsThatBeginWithOneAnother) {
    constexpr int count = 600;
    std::vector<double> order;
    for (int i = 0; i < count; ++i) {
        const int length = i * 7 % count;
        control.addRow({length, std::u16string_view(std::u16string(length, u'x'))});
        order.push_back(i);
    }
    EXPECT_EQ(sortedBy(u"name A"), order);
    EXPECT_EQ(sortedBy(u"name D"), std::vector(order.rbegin(), order.rend()));
}

TEST_F(Sort, PutsManyRowsIntoTheSameOrderOnAllCores) {
    constexpr int rowCount = 60'000;
    std::mt19937 random(3);
    struct Row {
        int id;
        std::u16string name;
        double amount;
    };
    std::vector<Row> expected;
    for (int id = 0; id < rowCount; ++id) {
        Row row{id, u"Customer ", static_cast<double>(random() % 5)};
        for (int letter = 0; letter < 4; ++letter) row.name += u"abB\u00E4z"[random() % 5];
        const bool isKnown = id % 10 != 0;
        control.addRow({id, isKnown ? CellValue(row.name) : CellValue(), row.amount});
        if (!isKnown) row.name.clear();
        expected.push_back(std::move(row));
    }
    std::ranges::stable_sort(expected, [](const Row& a, const Row& b) {
        const int names = compareUserOrder(b.name, a.name);
        if (a.name.empty() != b.name.empty()) return a.name.empty();
        return names != 0 ? names < 0 : a.amount < b.amount;
    });
    std::vector<double> ids;
    for (const Row& row : expected) ids.push_back(row.id);
    EXPECT_EQ(sortedBy(u"name D, amount A"), ids);
}
