// The state of rows if a transaction doesn't end as planned.
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <thread>

#include "core/notify.h"
#include "data/exchange/change_blob.h"
#include "data/row_moves.h"
#include "tests/data/saved_rows.h"

using namespace rowvane;

namespace {

class Transactions : public SavedRows {
 protected:
    // Changes row 1, deletes row 2, and inserts row 4.
    void change() {
        set(1, 2, u"x");
        remove(2);
        const int row = rvTableInsertRow(*report, 0, RVBuffer::Primary);
        set(row, 1, 4);
    }
    static void whenShown(RVInstance& control, std::function<void()> work) {
        control.owner.eventWords[0] = control.owner.eventWords[1] = ~0u;
        control.owner.listener = [work = std::move(work)](RVInstance&, RVNotifyCode code) {
            if (code == RVNotifyCode::SqlPreview) work();
        };
    }

    const std::string changed = "1 'x' 3 'c' 4 NULL ";
};

}  // namespace

TEST_F(Transactions, RowsArePendingAgainAfterARollback) {
    run({u"PRAGMA foreign_keys = 1",
         u"CREATE TABLE other (t INTEGER REFERENCES t DEFERRABLE INITIALLY DEFERRED)"});
    const std::function<void()> ends[] = {
        [&] { EXPECT_TRUE(database->rollback()); },
        [&] { EXPECT_TRUE(database->execute(u"Rollback work;")); },
        [&] {
            ASSERT_TRUE(database->execute(u"INSERT INTO other VALUES (99)"));
            EXPECT_FALSE(database->commit());
            EXPECT_TRUE(database->rollback());
        },
    };
    for (const auto& end : ends)
        for (UpdateFlags flags : {UpdateFlags::Reset, UpdateFlags::Keep}) {
            change();
            ASSERT_EQ(rvUpdateRun(*report, flags), 0);
            set(1, 2, u"later");
            ASSERT_EQ(rvUpdateRun(*report, flags), 0);
            end();
            EXPECT_EQ(stored(), "1 'a' 2 'b' 3 'c' ");
            EXPECT_EQ(writeChangeBlob(*report).rows, 3);
            set(1, 2, u"x");
            update();
            ASSERT_TRUE(database->commit());
            EXPECT_EQ(stored(), changed);
            run({u"DELETE FROM t", u"INSERT INTO t VALUES (1, 'a'), (2, 'b'), (3, 'c')"});
            ASSERT_EQ(rvTableRetrieve(*report), 3);
        }
    change();
    update();
    database.reset();
    report->table->transaction.bound.reset();
    EXPECT_TRUE(report->table->row(0)->isPending());
    EXPECT_EQ(report->table->data().deleted.size(), 1u);
}

TEST_F(Transactions, ACommitStatementOfTheProgramIsRecognized) {
    change();
    update();
    ASSERT_TRUE(database->execute(u"COMMIT"));
    ASSERT_TRUE(database->rollback());
    EXPECT_EQ(stored(), changed);
    EXPECT_EQ(writeChangeBlob(*report).rows, 0);
}

TEST_F(Transactions, AProgramMayChangeRowsWhileTheyAreWritten) {
    change();
    int last = 0;
    bool isReading = false;
    whenShown(*report, [&] {
        if (std::exchange(isReading, true)) return;  // reselectRow shows a statement, too
        EXPECT_EQ(reselectRow(*report, 2), 1);
        isReading = false;
        if (++last == 2) set(1, 2, u"by me");  // the row of this statement
        if (last == 3) remove(2);              // a row before that of this statement
    });
    update();
    EXPECT_EQ(stored(), changed);
    report->owner.listener = nullptr;
    update();
    EXPECT_EQ(stored(), "1 'by me' 4 NULL ");
}

TEST_F(Transactions, AFailedUpdateRollsBackNestedUpdates) {
    run({u"CREATE TABLE other AS SELECT * FROM t"});
    auto inner = load(plainColumn);
    inner->table->source.updateTable = u"other";
    set(*inner, 1, 2, u"in");
    set(1, 2, u"out");
    set(2, 1, 3);  // this key already exists
    report->table->source.updateKeyInPlace = true;
    bool once = true;
    whenShown(*report, [&] {
        if (!std::exchange(once, false)) return;
        update(*inner);
        EXPECT_FALSE(database->commit());
        EXPECT_FALSE(database->execute(u"COMMIT"));
        EXPECT_EQ(rvUpdateRun(*report), RV_ERR_FAILED);
    });
    EXPECT_EQ(rvUpdateRun(*report), RV_ERR_FAILED);
    ASSERT_TRUE(database->commit());
    EXPECT_EQ(stored(), "1 'a' 2 'b' 3 'c' ");
    update(*inner);
    EXPECT_EQ(stored(u"SELECT s FROM other"), "'in' 'b' 'c' ");
    set(2, 1, 2);
    update();
    EXPECT_EQ(stored(), "1 'out' 2 'b' 3 'c' ");
}

TEST_F(Transactions, WaitForOtherProgramsAndBlockThemOnlyToWrite) {
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("rowvane-transactions-" + std::to_string(getpid()));
    const auto connect = [&]() -> std::shared_ptr<Database> {
        auto connected = connectDatabase({.database = file.u16string()});
        EXPECT_TRUE(connected);
        return std::move(*connected);
    };
    std::ofstream(file).close();
    database = connect();
    run({u"CREATE TABLE t (id INTEGER PRIMARY KEY, s VARCHAR(9))",
         u"INSERT INTO t VALUES (1, 'a'), (2, 'b'), (3, 'c')"});
    report = load(plainColumn);
    whenShown(*report, [] {});
    const std::shared_ptr<Database> other = connect();

    for (const std::u16string_view begin : {u"SELECT 1", u"SAVEPOINT a"}) {
        ASSERT_TRUE(database->execute(begin));
        // Nothing has to be written for new rows without values, and for those that were deleted again or
        // copied to the deleted rows.
        for (const bool isDeleted : {false, true}) {
            const int row = rvTableInsertRow(*report, 0, RVBuffer::Primary);
            set(row, 2, u"new");
            if (isDeleted)
                remove(row);
            else
                set(row, 2, CellValue());
        }
        moveRowRange(*report, {1, 1, 0}, *report, 1, 1, RowTransfer::Copy);
        update();
        EXPECT_TRUE(other->execute(u"UPDATE t SET s = 'y' WHERE id = 3") && other->commit());

        ASSERT_TRUE(other->execute(u"UPDATE t SET s = 'z' WHERE id = 3"));
        std::thread commit([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            EXPECT_TRUE(other->commit());
        });
        set(1, 2, begin);
        EXPECT_EQ(rvUpdateRun(*report), 0) << toUtf8(report->table->transaction.errorText);
        commit.join();
        EXPECT_TRUE(database->commit());
        EXPECT_EQ(stored(), "1 '" + toUtf8(begin) + "' 2 'b' 3 'z' ");
    }
    std::filesystem::remove(file);
}
