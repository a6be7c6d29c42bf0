/*
 * Times a numeric expression and a condition with text over the same million rows on two sides.
 * report() fills a table of the program and database() fills a table in SQLite, both from qty,
 * price, discount and the region names, so the values are equal. overRows compiles an expression
 * once and evaluates its tree at each row, while sqlite prepares a query once and steps through
 * its results. Both add the results to a sum, so that the evaluation can't be optimized away.
 */
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cassert>
#include <string>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluate.h"

// Evaluates expressions for a million rows. SQLite evaluates the same expressions for the same rows in
// memory.

using namespace rowvane;

namespace {

constexpr int rowCount = 1'000'000;
constexpr std::u16string_view regions[] = {u"North", u"South", u"East", u"West"};
// Has the same order as regions, so i % 4 picks the same region for both tables.
constexpr const char* regionBytes[] = {"North", "South", "East", "West"};

// Runs from 1 to 17 and starts again: row 16 gives 17 and row 17 gives 1.
double qty(int row) {
    return row % 17 + 1;
}
// Rises from 0 to 25 in steps of 0.25, then starts again. Row 40 gives exactly 10 and row 41 gives
// 10.25, the first price that meets the condition price > 10.
double price(int row) {
    return row % 101 * 0.25;
}
double discount(int row) {
    return row % 5 * 0.05;
}

// Fills the table at the first call and returns the same instance afterwards. The table pointer
// shows whether that has happened. overRows calls this before its loop, so filling isn't timed.
RVInstance& report() {
    static RVInstance instance;
    if (instance.table) return instance;
    instance.table = makeOwned<RVTableBlock>();
    auto add = [](const char16_t* name, RVColumnType type) {
        RVColumnDef column;
        column.name = name;
        column.type = type;
        instance.table->addColumn(std::move(column));
    };
    // The order of these calls matters: the rows below are stored by column number, from 1 for qty
    // to 4 for region.
    add(u"qty", RVColumnType::Number);
    add(u"price", RVColumnType::Number);
    add(u"discount", RVColumnType::Number);
    add(u"region", RVColumnType::Char);
    RowSet& rows = instance.table->rows();
    for (int i = 0; i < rowCount; ++i) {
        RVRowRecord* row = rows.newRow();
        rows.storeValue(*row, 1, qty(i));
        rows.storeValue(*row, 2, price(i));
        rows.storeValue(*row, 3, discount(i));
        rows.storeValue(*row, 4, regions[i % 4]);
        rows.primary.push_back(row);
    }
    return instance;
}

sqlite3* database() {
    static sqlite3* db = nullptr;
    if (db) return db;
    sqlite3_open(":memory:", &db);
    // The transaction opened here lasts until the commit after the loop. Without it, each insert
    // would be a transaction of its own.
    sqlite3_exec(db, "create table t (qty real, price real, discount real, region text); begin", nullptr,
                 nullptr, nullptr);
    sqlite3_stmt* insert = nullptr;
    sqlite3_prepare_v2(db, "insert into t values (?, ?, ?, ?)", -1, &insert, nullptr);
    for (int i = 0; i < rowCount; ++i) {
        sqlite3_bind_double(insert, 1, qty(i));
        sqlite3_bind_double(insert, 2, price(i));
        sqlite3_bind_double(insert, 3, discount(i));
        // SQLITE_STATIC tells SQLite to use the pointer without copying the text. That is correct
        // for string literals, which exist as long as the program.
        sqlite3_bind_text(insert, 4, regionBytes[i % 4], -1, SQLITE_STATIC);
        sqlite3_step(insert);
        sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    sqlite3_exec(db, "commit", nullptr, nullptr, nullptr);
    return db;
}

// The function in value gets the compiled tree and a context that stands at the current row. Its
// result must be something that can be added to a double.
template <typename Value>
void overRows(benchmark::State& state, std::u16string_view expression, Value&& value) {
    RVInstance& instance = report();
    RVAttribute root = rvExprCompile(instance, expression, RootKind::Any, Split::Whole);
    for (auto _ : state) {
        // One context serves a whole pass and is moved from row to row, so its creation hardly
        // counts.
        RVExprEvalContext context(instance, 0);
        double sum = 0;
        for (int row = 0; row < rowCount; ++row) {
            context.moveTo(row);
            sum += value(*root->tree, context);
        }
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * rowCount);
}

void sqlite(benchmark::State& state, const char* query) {
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database(), query, -1, &statement, nullptr);
    for (auto _ : state) {
        double sum = 0;
        while (sqlite3_step(statement) == SQLITE_ROW) sum += sqlite3_column_double(statement, 0);
        benchmark::DoNotOptimize(sum);
        // Rewinds the statement, so the next iteration runs the query again without preparing it.
        sqlite3_reset(statement);
    }
    sqlite3_finalize(statement);
    state.SetItemsProcessed(state.iterations() * rowCount);
}

void exprNumbers(benchmark::State& state) {
    overRows(state, u"qty * price * (1 - discount)", rvExprEvalDouble);
}
void exprNumbersSqlite(benchmark::State& state) {
    sqlite(state, "select qty * price * (1 - discount) from t");
}
// Every fourth row is in the north, and 60 of each 101 prices are above 10, so about 15% of the
// rows meet both conditions.
void exprCondition(benchmark::State& state) {
    overRows(state, u"upper(region) = \"NORTH\" and price > 10", rvExprEvalBoolean);
}
void exprConditionSqlite(benchmark::State& state) {
    sqlite(state, "select upper(region) = 'NORTH' and price > 10 from t");
}

BENCHMARK(exprNumbers)->Unit(benchmark::kMillisecond);
BENCHMARK(exprNumbersSqlite)->Unit(benchmark::kMillisecond);
BENCHMARK(exprCondition)->Unit(benchmark::kMillisecond);
BENCHMARK(exprConditionSqlite)->Unit(benchmark::kMillisecond);

}  // namespace
