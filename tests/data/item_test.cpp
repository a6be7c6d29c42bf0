/*
 * Covers how single items are read, written and tracked for the next update, through typed values
 * as well as typed-in text. The calls answer with 0 or a negative error code, while the status
 * getters return the status itself. Most tests start from the fixture's single row; the number
 * conversions build their own control.
 */
#include "data/editing/item.h"

#include <gtest/gtest.h>

#include "data/update/update.h"
#include "tests/data/data_fixture.h"

using namespace rowvane;

namespace {

using Type = RVColumnType;

// GoogleTest builds a new fixture for each test, so changes to the row don't carry over. Only id
// is a key, which the isKeyChanged checks depend on.
struct Items : testing::Test {
    DataFixture control{{.name = u"id", .type = Type::Long, .key = true},
                        {.name = u"name"},
                        {.name = u"day", .type = Type::Date},
                        {.name = u"photo", .type = Type::Blob}};
    void SetUp() override { control.addRow({7, u"old", DateTime()}); }
};

}  // namespace

TEST_F(Items, ReportErrorsInAFixedOrder) {
    double number;
    struct Case {
        ItemPlace place;
        int result;
    };
    // Where two things are wrong, the code shows which check comes first: {0, 99} yields -2 for
    // the column and {0, 1, 7} yields -5 for the third value, both ahead of the -1 for row 0.
    for (auto [place, result] : {Case{{1, 1}, 0}, Case{{0, 1}, -1}, Case{{2, 1}, -1}, Case{{0, 99}, -2},
                                 Case{{0, 1, 7}, -5}, Case{{1, 2}, -4}, Case{{1, 1, 1}, -1}}) {
        EXPECT_EQ(rvItemGetDouble(control, place, number), result) << place.row << " " << place.column;
    }
    DateTime date;
    // SetUp stored an empty DateTime here, so the type fits but there is no value: -6 rather than
    // -4.
    EXPECT_EQ(rvItemGetDateTime(control, {1, 3}, date), -6);
    EXPECT_EQ(rvItemGetLength(control, {1, 4}), -2);
    EXPECT_EQ(rvItemSetTyped(control, {1, 1}, u"seven"), -4);
    EXPECT_EQ(rvItemSetNull(control, {1, 1}, Type::Char), -4);
    EXPECT_EQ(rvItemGetStatus(control, {1, 1}), 0) << "a refused value leaves no trace";
    // A null has a type as well: Decimal is accepted for the Long column, Char is not.
    EXPECT_EQ(rvItemSetNull(control, {1, 1}, Type::Decimal), 0);
}

TEST_F(Items, StoreOnlyTheDateInADateColumn) {
    DateTime moment{.year = 103, .month = 6, .day = 4, .hour = 12, .minute = 30};
    EXPECT_EQ(rvItemSetTyped(control, {1, 3}, moment), 0);
    DateTime kept;
    EXPECT_EQ(rvItemGetDateTime(control, {1, 3}, kept), 0);
    EXPECT_TRUE(kept.hasDate());
    EXPECT_FALSE(kept.hasTime());
}

TEST_F(Items, KeepTheCenturyIfADateIsTypedWithoutIt) {
    EXPECT_EQ(rvItemSetTyped(control, {1, 3}, shrDateTimeMake(1937, 9, 19)), 0);
    // The cases build on each other, as a two-digit year takes its century from the date already
    // in the item. The four-digit 2037 replaces that century, so it has to come last.
    for (const auto& [text, year] : {std::pair{u"9/19/37", 1937}, {u"9/20/37", 1937}, {u"9/19/2037", 2037}}) {
        EXPECT_EQ(setItemFromText(control, {1, 3}, text), 0);
        DateTime kept;
        EXPECT_EQ(rvItemGetDateTime(control, {1, 3}, kept), 0);
        EXPECT_EQ(kept.year + 1900, year);
    }
}

TEST(ItemNumbers, AreConvertedToTheTypeOfTheirColumn) {
    DataFixture control{{.name = u"whole", .type = Type::Long}, {.name = u"unsigned", .type = Type::ULong}};
    control.addRow({1, 1});
    double kept = 0;
    // The fraction is cut off toward zero: rounding would give 3 and -3, and rounding down would
    // turn -2.9 into -3.
    for (auto [given, expected] : {std::pair{2.9, 2.0}, {-2.9, -2.0}}) {
        EXPECT_EQ(rvItemSetTyped(control, {1, 1}, given), 0);
        EXPECT_EQ(rvItemGetDouble(control, {1, 1}, kept), 0);
        EXPECT_EQ(kept, expected);
    }
    // The 32 bits of -1 read as unsigned are 2^32 - 1 = 4294967295.
    EXPECT_EQ(rvItemSetTyped(control, {1, 2}, std::int32_t{-1}), 0);
    EXPECT_EQ(rvItemGetDouble(control, {1, 2}, kept), 0);
    EXPECT_EQ(kept, 4294967295.0);
    // Column 1 has been written twice by now, 2 and then -2, so reading 1 shows that the second
    // write left the saved original alone.
    EXPECT_EQ(rvItemGetDouble(control, {1, 1, 0, true}, kept), 0);
    EXPECT_EQ(kept, 1) << "as it was before the first change";
}

TEST_F(Items, StatusShowsWhatTheNextUpdateWrites) {
    EXPECT_EQ(rvRowGetStatus(control, 1, 0), 0);
    rvItemSetTyped(control, {1, 1}, 8);
    EXPECT_EQ(rvItemGetStatus(control, {1, 1}), 1);
    EXPECT_EQ(rvRowGetStatus(control, 1, 0), 1);
    EXPECT_TRUE(isKeyChanged(*control.table, *control.table->row(0)));

    // If its only changed item is reset, the row is unmodified, too.
    EXPECT_EQ(rvItemSetStatus(control, {1, 1}, 0), 0);
    EXPECT_EQ(rvRowGetStatus(control, 1, 0), 0);
    EXPECT_FALSE(isKeyChanged(*control.table, *control.table->row(0)));

    EXPECT_EQ(rvItemSetStatus(control, {1, 2}, 1), 0);
    // The row reads back as 3 instead of 2 because item 2 is still marked as modified.
    EXPECT_EQ(rvRowSetStatus(control, 1, 0, 2), 0);
    EXPECT_EQ(rvRowGetStatus(control, 1, 0), 3);
    EXPECT_EQ(rvRowSetStatus(control, 1, 0, 9), -5);
}

TEST_F(Items, OfNewRowsAreModifiedIfTheyHaveAValue) {
    rvRowSetStatus(control, 1, 0, 2);
    EXPECT_EQ(rvItemGetStatus(control, {1, 2}), 0);
    // In a new row the status follows the value, not the act of writing: item 1, just emptied,
    // reports 0, while the untouched "old" in item 2 now reports 1.
    rvItemSetTyped(control, {1, 1}, {});
    EXPECT_EQ(rvRowGetStatus(control, 1, 0), 3);
    EXPECT_EQ(rvItemGetStatus(control, {1, 1}), 0);
    EXPECT_EQ(rvItemGetStatus(control, {1, 2}), 1);
}
