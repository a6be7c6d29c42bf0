#include <gmock/gmock.h>

#include <cstdint>
#include <cstdlib>
#include <functional>
#include <new>

#include "data/arrange.h"
#include "data/editing/row_edit.h"
#include "data/row_moves.h"
#include "expr/compile.h"
#include "tests/data/data_fixture.h"
#include "tests/data/saved_rows.h"

namespace {

constexpr std::int64_t enough = INT64_MAX;
thread_local std::int64_t allocationsLeft = enough;

}  // namespace

// Applies to all tests of this program. Allocations fail when `allocationsLeft` is used up.
void* operator new(std::size_t size) {
    if (allocationsLeft != enough && allocationsLeft-- <= 0) throw std::bad_alloc();
    if (void* block = std::malloc(size > 0 ? size : 1)) return block;
    throw std::bad_alloc();
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    if (allocationsLeft != enough && allocationsLeft-- <= 0) return nullptr;
    return std::malloc(size > 0 ? size : 1);
}
void operator delete(void* block) noexcept {
    std::free(block);
}
void operator delete(void* block, std::size_t) noexcept {
    std::free(block);
}

using namespace rowvane;

namespace {

constexpr int primary = 0, deleted = 1;

struct Rows : DataFixture {
    Rows(int first, int last) : DataFixture{{.name = u"id", .type = RVColumnType::Long}} {
        table->source.updateTable = u"emp";
        for (int id = first; id <= last; ++id) addRow({id});
        table->source.filter = rvExprCompileReport(*this, u"id <> 2 and id <> 4", RootKind::Boolean);
    }
    void appendIds(std::vector<int>& ids) {
        const RowSet& rows = table->data();
        for (const RVDataBuffer* buffer : {&rows.primary, &rows.deleted, &rows.filtered, &rows.gone})
            for (const RVRowRecord* row : *buffer) ids.push_back(static_cast<int>(rows.number(*row, 1)));
    }
};

}  // namespace

// Whichever allocation fails, each row still exists exactly once.
TEST(LackOfMemory, LosesNoRow) {
    const std::function<void(Rows&, Rows&)> works[] = {
        [](Rows& a, Rows&) {
            moveRowRange(a, {1, 3, primary}, a, 5, primary, RowTransfer::Move);
        },
        [](Rows& a, Rows&) {
            moveRowRange(a, {2, 4, primary}, a, 1, deleted, RowTransfer::Move);
        },
        [](Rows& a, Rows& b) {
            moveRowRange(a, {2, 4, primary}, b, 2, primary, RowTransfer::Move);
        },
        [](Rows& a, Rows&) { rvTableDeleteRow(a, 2, RVBuffer::Primary); },
        [](Rows& a, Rows&) { rvFilterApply(a); },
        [](Rows& a, Rows&) { a.table->addColumn({.name = u"more", .type = RVColumnType::Char}); },
    };
    for (std::size_t work = 0; work < std::size(works); ++work) {
        bool isDone = false;
        for (int count = 0; !isDone; ++count) {
            Rows a(1, 5), b(6, 7);
            allocationsLeft = count;
            try {
                works[work](a, b);
                isDone = true;
            } catch (const std::bad_alloc&) {
            }
            allocationsLeft = enough;
            std::vector<int> ids;
            a.appendIds(ids);
            b.appendIds(ids);
            ASSERT_THAT(ids, testing::UnorderedElementsAre(1, 2, 3, 4, 5, 6, 7)) << work << ", " << count;
        }
    }
}

TEST(LackOfMemory, AddsAColumnToAllSetsOfRowsOrToNone) {
    bool isDone = false;
    for (int count = 0; !isDone; ++count) {
        Rows b(6, 7), a(1, 5);
        RVTableBlock& table = *a.table;
        table.showData(&b.table->data());
        table.criteria = std::make_unique<RVQueryCriteria>();
        table.criteria->rows.addColumn(RVColumnType::Char);
        allocationsLeft = count;
        try {
            table.addColumn({.name = u"more", .type = RVColumnType::Char});
            isDone = true;
        } catch (const std::bad_alloc&) {
        }
        allocationsLeft = enough;
        if (!isDone) table.addColumn({.name = u"again", .type = RVColumnType::Long});
        ASSERT_EQ(table.columnCount(), 2);
        for (RowSet* set : {&table.ownRows(), &table.data(), &table.criteria->rows})
            ASSERT_EQ(set->columnCount(), 2) << count;
        for (RowSet* set : {&table.ownRows(), &table.data()})
            for (const RVRowRecord* row : set->primary) ASSERT_TRUE(set->isNull(*row, 2));
        std::vector<int> ids;
        a.appendIds(ids);
        ASSERT_THAT(ids, testing::ElementsAre(6, 7));
    }
}

TEST_F(SavedRows, CanBeSavedAfterAnItemCouldNotBeChanged) {
    bool isDone = false;
    for (int count = 0; !isDone; ++count) {
        run({u"UPDATE t SET s = 'old'"});
        report = load(plainColumn);
        RowSet& rows = report->table->data();
        allocationsLeft = count;
        try {
            isDone = rows.changeItem(*rows.primary.front(), 2, u"new");
        } catch (const std::bad_alloc&) {
        }
        allocationsLeft = enough;
        set(2, 2, u"other");
        update();
        ASSERT_TRUE(database->commit());
        EXPECT_EQ(stored(u"SELECT s FROM t"), isDone ? "'new' 'other' 'old' " : "'old' 'other' 'old' ")
            << count;
        EXPECT_EQ(rows.text(*rows.primary.front(), 2), isDone ? u"new" : u"old") << count;
    }
}

TEST_F(SavedRows, AreAllSavedOrNoneWhenMemoryIsShort) {
    bool isDone = false;
    for (int count = 0; !isDone; ++count) {
        run({u"UPDATE t SET s = 'old'"});
        report = load(plainColumn);
        for (int row : {1, 2, 3}) set(row, 2, u"new");
        allocationsLeft = count;
        try {
            isDone = rvUpdateRun(*report) == 0;
        } catch (const std::bad_alloc&) {
        }
        allocationsLeft = enough;
        const bool isKept = static_cast<bool>(database->commit());
        const std::string saved = stored(u"SELECT count(*) FROM t WHERE s = 'new'");
        ASSERT_EQ(saved, isDone ? "3 " : "0 ") << count << ", " << isKept;
    }
}
