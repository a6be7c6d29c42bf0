#include "data/editing/row_edit.h"

#include <gmock/gmock.h>

#include "core/attributes/text_value.h"
#include "data/editing/current_cell.h"
#include "platform/text/text.h"
#include "tests/data/data_fixture.h"

using namespace rowvane;
using testing::ElementsAre;

namespace {

using Type = RVColumnType;

struct RowEdit : testing::Test {
    DataFixture control{{.name = u"id", .type = Type::Long, .key = true}};
    void SetUp() override {
        control.table->source.updateTable = u"emp";
        for (int id : {1, 2, 3}) control.addRow({id});
    }
};

}  // namespace

TEST(InitialValues, AreThoseOfTheColumnDefinitions) {
    struct Case {
        RVColumnType type;
        const char16_t* initial;
        CellValue value;
    } cases[] = {
        {Type::Char, u"spaces", std::u16string_view(u"     ")},
        {Type::Char, u"Set To Empty String", std::u16string_view(u"")},
        {Type::Char, u"NULL", {}},
        {Type::Char, u"open", std::u16string_view(u"open")},
        {Type::Number, u"spaces", {}},
        {Type::Number, u"2.5", 2.5},
        {Type::Long, u"-2.9", std::int32_t{-2}},
        {Type::Date, u"2003-07-04", shrDateTimeMake(2003, 7, 4)},
        {Type::Date, u"someday", {}},
        {Type::Blob, u"x", {}},
    };
    for (auto& [type, initial, value] : cases) {
        DataFixture control{{.name = u"c", .type = type, .length = 5, .initial = initial}};
        EXPECT_EQ(rvTableInsertRow(control, 0, RVBuffer::Primary), 1);
        const RVRowRecord& row = *control.table->row(0);
        EXPECT_TRUE(row.isNew());
        EXPECT_TRUE(sameValue(control.table->rows().value(row, 1), value))
            << static_cast<int>(type) << " " << toUtf8(initial);
    }
}

TEST_F(RowEdit, DeletedRowsArePendingUntilTheUpdate) {
    renumberCurrentRow(control, 2);
    EXPECT_EQ(rvTableDeleteRow(control, 1, RVBuffer::Primary), 1);
    EXPECT_THAT(numbersOf(control, 1), ElementsAre(2, 3));
    EXPECT_EQ(control.table->currentRow, 1) << "still the row with id 3";
    ASSERT_EQ(control.table->rows().deleted.size(), 1u);
    EXPECT_TRUE(control.table->rows().deleted[0]->isDeleted());

    rvTableInsertRow(control, 0, RVBuffer::Primary);
    EXPECT_EQ(rvTableDeleteRow(control, 3, RVBuffer::Primary), 1);
    EXPECT_EQ(control.table->rows().deleted.size(), 1u) << "the database never saw a new row";

    EXPECT_EQ(rvTableDeleteRow(control, 9, RVBuffer::Primary), -1);
    EXPECT_EQ(rvTableDeleteRow(control, 1, RVBuffer::Delete), -5);
}

TEST_F(RowEdit, TheCurrentRowMovesWhenRowsAreInsertedOrDeletedAboveIt) {
    renumberCurrentRow(control, 1);
    EXPECT_EQ(rvTableInsertRow(control, 1, RVBuffer::Primary), 1);
    EXPECT_EQ(control.table->currentRow, 2);
    rvTableDeleteRow(control, 0, RVBuffer::Primary);
    EXPECT_EQ(control.table->currentRow, 2) << "the next row has its number";
    rvTableDeleteRow(control, 0, RVBuffer::Primary);
    EXPECT_EQ(control.table->currentRow, 1) << "there is none behind the last";
    rvTableDeleteRow(control, 0, RVBuffer::Primary);
    rvTableDeleteRow(control, 0, RVBuffer::Primary);
    EXPECT_EQ(control.table->currentRow, -1);
    EXPECT_EQ(rvTableDeleteRow(control, 0, RVBuffer::Primary), -1);
    rvTableInsertRow(control, 0, RVBuffer::Primary);
    EXPECT_EQ(control.table->currentRow, 0);
}
