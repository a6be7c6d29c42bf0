#include <functional>

#include "tests/data/saved_rows.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// Rows that are saved to two databases with the same tables, or to two tables of one.
class UpdateTargets : public SavedRows {
 protected:
    void SetUp() override {
        SavedRows::SetUp();
        first = database;
        SavedRows::SetUp();
        second = database;
    }
    int save(const std::shared_ptr<Database>& to, UpdateFlags flags = UpdateFlags::Keep) {
        report->table->transaction.bound = to;
        return rvUpdateRun(*report, flags);
    }
    std::string storedIn(const std::shared_ptr<Database>& where,
                         std::u16string_view select = u"SELECT id, s FROM t ORDER BY id") {
        database = where;
        return stored(select);
    }
    void insert(const CellValue& id, std::u16string_view text) {
        const int row = rvTableInsertRow(*report, 0, RVBuffer::Primary);
        if (!isNull(id)) set(row, 1, id);
        set(row, 2, text);
    }

    std::shared_ptr<Database> first, second;
};

}  // namespace

TEST_F(UpdateTargets, EachDatabaseGetsAllChangesOnce) {
    for (const char16_t* rules : {u"updatewhere=0", u"updatewhere=1", u"updatewhere=2"}) {
        report = load(plainColumn, rules);
        set(1, 2, u"x");
        remove(2);
        insert(9, u"new");
        ASSERT_EQ(save(first), 0);
        // Between the two updates, one item of a saved row changes again, and another row changes for the
        // first time.
        set(2, 1, 30);
        set(1, 2, u"y");
        ASSERT_EQ(save(second), 0);
        constexpr const char* all = "1 'y' 9 'new' 30 'c' ";
        EXPECT_EQ(storedIn(second), all);
        EXPECT_EQ(storedIn(first), "1 'x' 3 'c' 9 'new' ");
        ASSERT_EQ(save(first), 0) << toUtf8(report->table->transaction.errorText);
        EXPECT_EQ(storedIn(first), all);

        // If one database rolls back the changes, only this database receives them again. This also works if
        // the rows are already marked as unmodified.
        for (const bool isCleared : {false, true}) {
            if (isCleared) report->table->data().takeAllAsRetrieved();
            ASSERT_TRUE(second->rollback());
            EXPECT_EQ(storedIn(second), "1 'a' 2 'b' 3 'c' ");
            ASSERT_EQ(save(first), 0);
            ASSERT_EQ(save(second), 0) << toUtf8(report->table->transaction.errorText);
            EXPECT_EQ(storedIn(first), all);
            EXPECT_EQ(storedIn(second), all);
        }
        ASSERT_EQ(save(first, UpdateFlags::Reset), 0);
        EXPECT_EQ(save(second), 0);
        ASSERT_TRUE(first->rollback() && second->rollback());
    }
}

// If a server fails, the program continues with another one.
TEST_F(UpdateTargets, ChangesThatWereRolledBackArePendingForAllDatabases) {
    report->table->data().turnTo(u"elsewhere");
    set(1, 2, u"x");
    ASSERT_EQ(save(first, UpdateFlags::Reset), 0);
    ASSERT_TRUE(first->rollback());
    ASSERT_EQ(save(second, UpdateFlags::Reset), 0);
    EXPECT_EQ(storedIn(second), "1 'x' 2 'b' 3 'c' ");
}

// Each database generates its own key for the new row. A later change must not affect another record.
TEST_F(UpdateTargets, NoRecordGetsTheChangesOfAnother) {
    database = second;
    run({u"INSERT INTO t VALUES (8, 'h')"});
    report = load(identityColumn);
    insert({}, u"new");
    ASSERT_EQ(save(first), 0);
    ASSERT_EQ(save(second), 0);
    EXPECT_EQ(storedIn(first), "1 'a' 2 'b' 3 'c' 4 'new' ");
    EXPECT_EQ(storedIn(second), "1 'a' 2 'b' 3 'c' 8 'h' 9 'new' ");
    ASSERT_TRUE(first->commit() && second->commit());
    database = first;
    run({u"INSERT INTO t VALUES (9, 'another')"});
    set(5, 2, u"newer");
    EXPECT_EQ(save(first), RV_ERR_FAILED);
    EXPECT_EQ(save(second), 0);
    EXPECT_EQ(storedIn(first), "1 'a' 2 'b' 3 'c' 4 'new' 9 'another' ");
    EXPECT_EQ(storedIn(second), "1 'a' 2 'b' 3 'c' 8 'h' 9 'newer' ");
}

// A trigger has computed the value in both databases. Only one of them rolls it back.
TEST_F(UpdateTargets, ARollbackAffectsOnlyItsOwnDatabase) {
    for (const auto& each : {second, first}) {
        database = each;
        run({u"ALTER TABLE t ADD w TEXT", uR"(
            CREATE TRIGGER u AFTER UPDATE OF s ON t
            BEGIN UPDATE t SET s = upper(s), w = upper(s) WHERE id = new.id; END)"});
    }
    report = retrieved(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long key=yes update=yes name=id dbname="id")
            column=(type=char(9) update=yes name=s dbname="s")
            column=(type=char(9) update=yes name=w dbname="w")
            retrieve="select id, s, w from t" update="t" updatewhere=1))");
    set(1, 2, u"x");
    ASSERT_EQ(save(first), 0);
    ASSERT_EQ(save(second), 0);
    ASSERT_TRUE(first->rollback());
    set(1, 2, u"y");
    for (const auto& each : {second, first}) {
        ASSERT_EQ(save(each), 0) << toUtf8(report->table->transaction.errorText);
        EXPECT_EQ(storedIn(each, u"SELECT s, w FROM t WHERE id = 1"), "'Y' 'Y' ");
    }
}

TEST_F(UpdateTargets, EachTableGetsItsColumns) {
    run({u"CREATE TABLE a (id INTEGER PRIMARY KEY, name TEXT)", u"INSERT INTO a VALUES (7, '12'), (8, '34')",
         u"CREATE TABLE p (id INTEGER PRIMARY KEY, name TEXT, a INTEGER)",
         u"INSERT INTO p VALUES (1, 'Ann', 7), (2, 'Bob', 8)"});
    for (const char16_t* rule : {u"1", u"2"}) {
        report = retrieved(withValues({rule}, uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=long key=yes update=yes name=id dbname="p.id")
                column=(type=char(9) update=yes name=name dbname="p.name")
                column=(type=long name=aid dbname="a.id")
                column=(type=char(9) name=phone dbname="a.name")
                retrieve="select p.id, p.name, a.id, a.name from p join a on a.id = p.a order by 1"
                update="p" updatewhere={}))"));
        set(1, 2, u"Anna");
        set(1, 4, u"56");
        ASSERT_EQ(rvUpdateRun(*report, UpdateFlags::Keep), 0) << toUtf8(report->table->transaction.errorText);
        RVTableBlock& table = *report->table;
        table.source.updateTable = u"a";
        for (int column = 1; column <= 4; ++column) table.column(column).update = column > 2;
        table.column(1).key = false;
        table.column(3).key = true;
        ASSERT_EQ(rvUpdateRun(*report, UpdateFlags::Keep), 0) << toUtf8(table.transaction.errorText);
        EXPECT_EQ(stored(u"SELECT p.name, a.name FROM p JOIN a ON a.id = p.a"), "'Anna' '56' 'Bob' '34' ");
        ASSERT_TRUE(database->rollback());
    }
}

// The select can use an alias for the updated table, or read this table twice. In the second case, the key
// column determines which one is updated.
TEST_F(UpdateTargets, NoTableGetsAColumnOfAnother) {
    run({u"CREATE TABLE region (id INTEGER PRIMARY KEY, name TEXT)",
         u"INSERT INTO region VALUES (7, 'North')",
         u"CREATE TABLE customer (id INTEGER PRIMARY KEY, name TEXT, at INTEGER)",
         u"INSERT INTO customer VALUES (1, 'Ann', 7)"});
    const std::u16string
        joined = u"select c.id, c.name, region.name from customer c join region on region.id = c.at",
        twice = u"select c.id, c.name, x.name from customer x join customer as c on c.id = x.id";
    struct {
        std::u16string select, key, name, other;
    } cases[] = {{joined, u"c.id", u"c.name", u"region.name"},
                 {joined, u"id", u"name", u"region.name"},
                 {joined, u"customer.id", u"customer.name", u"region.name"},
                 {twice, u"c.id", u"c.name", u"x.name"}};
    for (const auto& [select, key, name, other] : cases)
        for (const bool writesOther : {false, true}) {
            SCOPED_TRACE(toUtf8(name + u' ' + other));
            report = retrieved(withValues({key, name, writesOther ? u"yes" : u"no", other, select}, uR"(
                release 10.5; rowvane(units=1)
                table(column=(type=long key=yes update=yes name=a dbname="{}")
                    column=(type=char(9) update=yes name=b dbname="{}")
                    column=(type=char(9) update={} name=c dbname="{}")
                    retrieve="{}" update="customer" updatewhere=2))"));
            set(1, 2, u"Anna");
            if (!writesOther) set(1, 3, u"South");
            insert(2, u"Bob");
            set(2, 3, u"West");
            EXPECT_EQ(rvUpdateRun(*report), 0) << toUtf8(report->table->transaction.errorText);
            EXPECT_EQ(stored(u"SELECT name FROM customer ORDER BY id"), "'Anna' 'Bob' ");
            if (writesOther) {
                set(1, 3, u"South");
                EXPECT_EQ(rvUpdateRun(*report), RV_ERR_FAILED);
            }
            ASSERT_TRUE(database->rollback());
        }
    // The column belongs to another table or alias, even if the select contains no column of `c` with this
    // name.
    for (const std::u16string other : {u"region.name", u"x.name"}) {
        report = retrieved(withValues({other, other}, uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=long key=yes update=yes name=a dbname="c.id")
                column=(type=char(9) update=yes name=b dbname="{}")
                retrieve="select c.id, {} from customer c join region on region.id = c.at
                    join customer x on x.id = c.id"
                update="customer" updatewhere=0))"));
        set(1, 2, u"South");
        EXPECT_EQ(rvUpdateRun(*report), RV_ERR_FAILED);
        EXPECT_EQ(stored(u"SELECT name FROM customer"), "'Ann' ");
        ASSERT_TRUE(database->rollback());
    }
}
