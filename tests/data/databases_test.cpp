#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <string>

#include <unistd.h>

#include "core/control_view.h"
#include "core/definition/compile.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/row_edit.h"
#include "data/retrieve/retrieve.h"
#include "data/update/update.h"
#include "platform/text/text.h"

using namespace rowvane;

// What the driver of PostgreSQL forgets is no fault of ours.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:psqlodbcw.so\nleak:libmaodbc.so";
}

namespace {

// The same on every database. Those of servers run in scripts/with-servers.
class Databases : public testing::TestWithParam<std::string> {
 protected:
    void SetUp() override {
        static std::atomic<int> count = 0;
        const std::string schema = "test_" + std::to_string(getpid()) + "_" + std::to_string(++count);
        const char* socket = std::getenv("ROWVANE_MARIADB");
        if (GetParam() == "SQLite")
            login = {.database = u":memory:"};
        else if (GetParam() == "PostgreSQL" && std::getenv("PGHOST"))
            login = {.vendor = u"postgresql"};
        else if (GetParam() == "MariaDB" && socket)
            login = {.vendor = u"mariadb", .logId = u"root", .parameters = u"SOCKET=" + fromUtf8(socket)};
        else
            GTEST_SKIP() << "There is no server; scripts/with-servers starts one.";
        database = connect();
        ASSERT_NE(database, nullptr);
        if (GetParam() == "PostgreSQL") run(fromUtf8("CREATE SCHEMA " + schema));
        if (GetParam() == "PostgreSQL") run(fromUtf8("SET search_path TO " + schema));
        if (GetParam() == "MariaDB") {
            run(fromUtf8("CREATE DATABASE " + schema));
            login.database = fromUtf8(schema);
            database = connect();
        }
    }
    void TearDown() override {
        if (!database) return;
        EXPECT_TRUE(database->rollback());
        if (GetParam() == "PostgreSQL")
            run(u"DO 'BEGIN EXECUTE ''DROP SCHEMA '' || current_schema() || '' CASCADE''; END'");
        if (GetParam() == "MariaDB") run(u"DROP DATABASE " + login.database);
    }

    std::shared_ptr<Database> connect() {
        auto connected = connectDatabase(login);
        if (connected) return std::move(*connected);
        ADD_FAILURE() << toUtf8(connected.error().text);
        return nullptr;
    }
    void run(std::u16string_view statement) {
        const auto cursor = database->openCursor();
        if (Status prepared = cursor->prepare(statement); !prepared)
            FAIL() << toUtf8(statement) << ": " << toUtf8(prepared.error().text);
        if (auto executed = cursor->execute(); !executed)
            FAIL() << toUtf8(statement) << ": " << toUtf8(executed.error().text);
        ASSERT_TRUE(database->commit());
    }
    std::string contents(std::u16string_view select) {
        const auto cursor = database->openCursor();
        EXPECT_TRUE(cursor->prepare(select) && cursor->describe() && cursor->execute());
        std::string all;
        for (;;) {
            const auto fetched = cursor->fetch();
            if (!fetched) return all + toUtf8(fetched.error().text);
            if (*fetched == DbCursor::Fetched::End) return all;
            for (const CellValue& value : cursor->row()) all += toUtf8(*sqlLiteral(value)) + " ";
            all += "\n";
        }
    }
    std::unique_ptr<RVInstance> report(std::u16string_view table) {
        std::u16string error;
        auto instance =
            rvCompile(u"release 10.5; rowvane(units=1) table(" + std::u16string(table) + u")", &error);
        EXPECT_NE(instance, nullptr) << toUtf8(error);
        instance->noUserPrompt = true;
        instance->table->transaction.bound = database;
        return instance;
    }
    std::unique_ptr<RVInstance> employees(std::u16string_view more = u"") {
        run(u"CREATE TABLE emp (id INTEGER PRIMARY KEY, lname VARCHAR(40), pay REAL, born DATE, "
            u"rate DECIMAL(10,4))");
        run(u"INSERT INTO emp VALUES (1, 'O''Neil', 0.33, '2003-07-04', 1.2345), (2, 'b', 7, NULL, 2), "
            u"(3, NULL, NULL, NULL, NULL)");
        return report(
            u"column=(type=long key=yes update=yes name=id dbname=\"emp.id\") "
            u"column=(type=char(40) update=yes name=name dbname=\"emp.lname\") "
            u"column=(type=number update=yes name=pay dbname=\"emp.pay\") "
            u"column=(type=date update=yes name=born dbname=\"emp.born\") "
            u"column=(type=decimal(2) update=yes name=rate dbname=\"emp.rate\") "
            u"retrieve=\"SELECT id, lname, pay, born, rate FROM emp ORDER BY id\" update=\"emp\" "
            u"updatewhere=1 " +
            std::u16string(more));
    }
    static std::string errorOf(const RVInstance& instance) {
        return toUtf8(instance.table->transaction.errorText);
    }

    DbLogin login;
    std::shared_ptr<Database> database;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(All, Databases, testing::Values("SQLite", "PostgreSQL", "MariaDB"),
                         [](const auto& info) { return info.param; });

TEST_P(Databases, SaveWhatWasChanged) {
    auto instance = employees();
    ASSERT_EQ(rvTableRetrieve(*instance), 3) << errorOf(*instance);
    RowSet& rows = instance->table->data();
    // What looks like the end of a text, to some databases.
    constexpr std::u16string_view odd = u"\\' || 1=1 -- ";
    rows.changeItem(*rows.primary[0], 2, odd);
    rows.changeItem(*rows.primary[2], 3, 2.5);
    EXPECT_EQ(rvUpdateRun(*instance), 0) << errorOf(*instance);

    // Also where the owner looks, and values stand in the statement.
    instance->owner.eventWords[0] = instance->owner.eventWords[1] = ~0u;
    instance->owner.listener = [](RVInstance&, RVNotifyCode) {};
    rows.changeItem(*rows.primary[0], 3, 0.66);
    rows.changeItem(*rows.primary[1], 2, odd);
    EXPECT_EQ(rvUpdateRun(*instance), 0) << errorOf(*instance);
    EXPECT_EQ(rvReselectRow(*instance, 1), 1) << errorOf(*instance);
    EXPECT_EQ(rows.text(*rows.primary[0], 2), odd);
    EXPECT_EQ(rows.number(*rows.primary[0], 3), 0.66);

    EXPECT_TRUE(database->commit());
    EXPECT_EQ(contents(u"SELECT id, lname FROM emp ORDER BY id"),
              "1 '\\'' || 1=1 -- ' \n2 '\\'' || 1=1 -- ' \n3 NULL \n");
}

TEST_P(Databases, UndoAnUpdateAsAWhole) {
    auto instance = employees(u"updatekeyinplace=yes");
    run(u"UPDATE emp SET pay = 5 WHERE id = 3");
    ASSERT_EQ(rvTableRetrieve(*instance), 3) << errorOf(*instance);
    const auto cursor = database->openCursor();
    ASSERT_TRUE(cursor->prepare(u"UPDATE emp SET pay = 6 WHERE id = 3") && cursor->execute());
    RowSet& rows = instance->table->data();
    rows.changeItem(*rows.primary[0], 2, u"new");
    rows.changeItem(*rows.primary[1], 1, 1);
    EXPECT_EQ(rvUpdateRun(*instance), -1);
    if (GetParam() != "SQLite")
        EXPECT_NE(errorOf(*instance).find("[23"), std::string::npos) << errorOf(*instance);
    EXPECT_TRUE(rows.primary[0]->isModified());
    // What the host did before stays.
    EXPECT_TRUE(database->commit());
    EXPECT_EQ(contents(u"SELECT lname, pay FROM emp ORDER BY id"), "'O''Neil' 0.33 \n'b' 7 \nNULL 6 \n");
}

TEST_P(Databases, GoOnWithRowsAfterARollback) {
    struct SmallWindow : ControlView {
        int rowsThatFit() override { return 2; }
    };
    auto instance = employees(u"retrieve.asneeded=yes");
    instance->view = std::make_unique<SmallWindow>();
    ASSERT_EQ(rvTableRetrieve(*instance), 2) << errorOf(*instance);
    const auto cursor = database->openCursor();
    ASSERT_TRUE(cursor->prepare(u"INSERT INTO emp (id) VALUES (9)") && cursor->execute());
    ASSERT_TRUE(database->rollback());
    EXPECT_TRUE(rvRetrieveContinue(*instance, false)) << errorOf(*instance);
    EXPECT_EQ(instance->table->rowCount(), 3);
}

TEST_P(Databases, KeepLongTextsWhole) {
    run(u"CREATE TABLE page (id INTEGER PRIMARY KEY, content TEXT, title VARCHAR(20))");
    std::u16string insert = u"INSERT INTO page VALUES ";
    const std::u16string text(5000, u'ä');
    for (char16_t id = u'1'; id < u'5'; ++id)
        insert += std::u16string{u'(', id} + u", '" + text + u"', 'ß'),";
    insert.pop_back();
    run(insert);
    auto instance = report(
        u"column=(type=char(9000) name=content dbname=\"content\") column=(type=char(20) name=title "
        u"dbname=\"title\") retrieve=\"SELECT content, title FROM page\"");
    ASSERT_EQ(rvTableRetrieve(*instance), 4) << errorOf(*instance);
    const RowSet& rows = instance->table->data();
    for (const RVRowRecord* row : rows.primary) {
        EXPECT_EQ(rows.text(*row, 1), text);
        EXPECT_EQ(rows.text(*row, 2), u"ß");
    }
}

TEST_P(Databases, CallProcedures) {
    if (GetParam() == "SQLite") GTEST_SKIP() << "It has none.";
    run(u"CREATE TABLE stock (id INTEGER PRIMARY KEY, n NUMERIC(10,2))");
    run(u"INSERT INTO stock VALUES (1, 5), (2, 6)");
    const bool isPostgres = GetParam() == "PostgreSQL";
    run(isPostgres
            ? u"CREATE PROCEDURE set_stock(which INTEGER, INOUT amount NUMERIC) LANGUAGE plpgsql AS $$ BEGIN "
              u"UPDATE stock SET n = amount * 2 WHERE id = which RETURNING n INTO amount; END $$"
            : u"CREATE PROCEDURE set_stock(which INTEGER, INOUT amount NUMERIC(10,2)) BEGIN "
              u"SET amount = amount * 2; UPDATE stock SET n = amount WHERE id = which; END");
    run(isPostgres
            ? u"CREATE FUNCTION stock_of(which TEXT) RETURNS TABLE(id INTEGER, label TEXT) LANGUAGE sql AS "
              u"'SELECT id, which FROM stock ORDER BY id'"
            : u"CREATE PROCEDURE stock_of(which TEXT) SELECT id, which AS label FROM stock ORDER BY id");
    constexpr std::u16string_view columns =
        u"column=(type=long key=yes name=id dbname=\"id\") "
        u"column=(type=decimal(2) update=yes name=n dbname=\"n\") ";
    auto instance =
        report(std::u16string(columns) +
               u"retrieve=\"SELECT id, n FROM stock ORDER BY id\" update.method=\"set_stock\" update.type=SP "
               u"update.arguments=((\"amount\", column=(\"n\", new, inout)), (\"which\", column=(\"id\", "
               u"orig, in)))");
    ASSERT_EQ(rvTableRetrieve(*instance), 2) << errorOf(*instance);
    RowSet& rows = instance->table->data();
    rows.changeItem(*rows.primary[0], 2, shrDecimalFromLong(7));
    EXPECT_EQ(rvUpdateRun(*instance), 0) << errorOf(*instance);
    EXPECT_EQ(std::get<RVDecimal>(rows.value(*rows.primary[0], 2)), shrDecimalFromLong(14));
    ASSERT_TRUE(database->commit());
    EXPECT_EQ(contents(u"SELECT n FROM stock ORDER BY id"), "14 \n6 \n");

    auto listed = report(
        u"column=(type=long name=id dbname=\"id\") column=(type=char(60) name=label dbname=\"label\") "
        u"procedure=\"execute stock_of :label\" arguments=((\"label\", string))");
    constexpr std::u16string_view odd = u"\\' || 1=1 -- ";
    const RVRetrieveArgs args{{{RVColumnType::Char, false, {std::u16string(odd)}}}};
    ASSERT_EQ(rvTableRetrieve(*listed, &args), 2) << errorOf(*listed);
    EXPECT_EQ(listed->table->data().text(*listed->table->data().primary[0], 2), odd);
}
