#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include "data/editing/item.h"
#include "data/update/update.h"
#include "platform/database/database.h"
#include "platform/text/text.h"
#include "tests/data/data_fixture.h"

using namespace rowvane;

namespace {

constexpr int rowCount = 10'000;
constexpr const char* createTable = "CREATE TABLE emp (id INTEGER PRIMARY KEY, name TEXT, pay REAL)";
constexpr const char* fillTable =
    "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 10000) "
    "INSERT INTO emp SELECT i, 'name ' || i, i FROM n";

// Executes the same statement with SQLite, for comparison. It is prepared once.
void updateByHand(benchmark::State& state) {
    sqlite3* connection = nullptr;
    sqlite3_open(":memory:", &connection);
    sqlite3_exec(connection, createTable, nullptr, nullptr, nullptr);
    sqlite3_exec(connection, fillTable, nullptr, nullptr, nullptr);
    int round = 0;
    for (auto _ : state) {
        ++round;
        sqlite3_stmt* statement = nullptr;
        sqlite3_exec(connection, "BEGIN", nullptr, nullptr, nullptr);
        sqlite3_prepare_v2(connection, "UPDATE emp SET name = ?, pay = ? WHERE id = ?", -1, &statement,
                           nullptr);
        for (int row = 1; row <= rowCount; ++row) {
            sqlite3_bind_text(statement, 1, round % 2 ? "somebody" : "nobody", -1, SQLITE_TRANSIENT);
            sqlite3_bind_double(statement, 2, row + round + 0.5);
            sqlite3_bind_int(statement, 3, row);
            sqlite3_step(statement);
            sqlite3_reset(statement);
        }
        sqlite3_finalize(statement);
        sqlite3_exec(connection, "COMMIT", nullptr, nullptr, nullptr);
    }
    sqlite3_close(connection);
    state.SetItemsProcessed(state.iterations() * rowCount);
}
BENCHMARK(updateByHand)->Unit(benchmark::kMillisecond);

void updateChangedRows(benchmark::State& state) {
    auto connected = connectDatabase({.database = u":memory:"});
    std::shared_ptr<Database> database = std::move(*connected);
    std::unique_ptr<DbCursor> cursor = database->openCursor();
    for (const char* statement : {createTable, fillTable})
        if (!cursor->prepare(fromUtf8(statement)) || !cursor->execute())
            return state.SkipWithError("the table can't be made");
    DataFixture control({{.name = u"id", .type = RVColumnType::Long, .key = true, .update = true},
                         {.name = u"name", .type = RVColumnType::Char, .length = 20, .update = true},
                         {.name = u"pay", .type = RVColumnType::Number, .update = true}});
    control.table->source.updateTable = u"emp";
    control.table->transaction.bound = database;
    for (int row = 1; row <= rowCount; ++row) control.addRow({row, u"name", row * 1.0});
    int round = 0;
    for (auto _ : state) {
        state.PauseTiming();
        ++round;
        for (int row = 1; row <= rowCount; ++row) {
            rvItemSetTyped(control, {row, 2}, round % 2 ? u"somebody" : u"nobody");
            rvItemSetTyped(control, {row, 3}, row + round + 0.5);
        }
        state.ResumeTiming();
        if (rvUpdateRun(control, UpdateFlags::Reset, TypedText::Leave) != 0)
            return state.SkipWithError("the update fails");
        if (!database->commit()) return state.SkipWithError("the commit fails");
    }
    state.SetItemsProcessed(state.iterations() * rowCount);
}
BENCHMARK(updateChangedRows)->Unit(benchmark::kMillisecond);

}  // namespace
