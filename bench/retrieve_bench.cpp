/*
 * Measures how fast rows come out of SQLite, with and without the control. One pair of benchmarks
 * reads all eight columns of the million sales, into structs and into a control; the other pair
 * runs a query of four columns, stepping through the whole result or stopping after the first
 * rows. Connections are opened, and the database is created if needed, before the timed loops. The
 * memory counters are assigned in each iteration, so they show the last one.
 */
#include <benchmark/benchmark.h>

#include "bench/sales.h"
#include "core/control_view.h"
#include "data/retrieve/retrieve.h"
#include "platform/text/text.h"

using namespace rowvane;

namespace {

// Executes the same statement with SQLite, for comparison. Copies each column into a plain struct.
void retrieveIntoStructs(benchmark::State& state) {
    // The fields are filled by position, so their order must match the columns of salesQuery.
    struct Sale {
        int id, amount;
        double price;
        std::string day, customer, city, product, remark;
    };
    sqlite3* connection = nullptr;
    // NOMUTEX turns off SQLite's locking for this connection, which is possible because only this
    // thread uses it.
    sqlite3_open_v2(salesFile().c_str(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    for (auto _ : state) {
        double before = megabytesInUse();
        std::vector<Sale> sales;
        sqlite3_stmt* statement = nullptr;
        sqlite3_prepare_v2(connection, salesQuery, -1, &statement, nullptr);
        // The text must be requested before its size, because the size then refers to the UTF-8
        // form. A null column gives a null pointer and size 0 and becomes an empty string, as with
        // the remark of each third sale.
        auto text = [&](int column) {
            const unsigned char* bytes = sqlite3_column_text(statement, column);
            auto size = static_cast<std::size_t>(sqlite3_column_bytes(statement, column));
            return std::string(bytes ? reinterpret_cast<const char*>(bytes) : "", size);
        };
        while (sqlite3_step(statement) == SQLITE_ROW)
            sales.push_back({sqlite3_column_int(statement, 0), sqlite3_column_int(statement, 1),
                             sqlite3_column_double(statement, 2), text(3), text(4), text(5), text(6),
                             text(7)});
        sqlite3_finalize(statement);
        // Read while the rows are alive but after the statement is finalized, so the counter shows
        // the rows without the statement's memory.
        state.counters["MB"] = megabytesInUse() - before;
    }
    sqlite3_close(connection);
    state.SetItemsProcessed(state.iterations() * salesCount);
}
BENCHMARK(retrieveIntoStructs)->Unit(benchmark::kMillisecond);

// Each iteration fills a new control through the same connection. The control is destroyed inside
// the loop, so freeing its rows is part of the time, as it is for the structs.
void retrieveIntoControl(benchmark::State& state) {
    auto database = connectDatabase({.database = fromUtf8(salesFile())});
    std::shared_ptr<Database> connection = std::move(*database);
    for (auto _ : state) {
        double before = megabytesInUse();
        SalesControl control;
        control.table->transaction.bound = connection;
        // The result is the number of rows, so a partial retrieve also ends the benchmark with an
        // error.
        if (rvTableRetrieve(control) != salesCount) return state.SkipWithError("the rows can't be read");
        state.counters["MB"] = megabytesInUse() - before;
    }
    state.SetItemsProcessed(state.iterations() * salesCount);
}
BENCHMARK(retrieveIntoControl)->Unit(benchmark::kMillisecond);

// The order matches the columns that retrieveFirstRows gives its control.
constexpr std::u16string_view fewColumns = u"SELECT id, price, customer, city FROM sale";

// Steps through the rows without reading them, for comparison.
void stepThroughRows(benchmark::State& state) {
    sqlite3* connection = nullptr;
    sqlite3_open_v2(salesFile().c_str(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    for (auto _ : state) {
        sqlite3_stmt* statement = nullptr;
        // The query is prepared again in each iteration, so the time includes parsing it.
        sqlite3_prepare_v2(connection, toUtf8(fewColumns).c_str(), -1, &statement, nullptr);
        while (sqlite3_step(statement) == SQLITE_ROW) {
        }
        sqlite3_finalize(statement);
    }
    sqlite3_close(connection);
}
BENCHMARK(stepThroughRows)->Unit(benchmark::kMillisecond);

// The window shows some of the rows, and other programs can write to the database meanwhile.
void retrieveFirstRows(benchmark::State& state) {
    // Stands in for a window with room for 15 rows, which is the number the retrieve is expected
    // to stop at.
    struct Window : ControlView {
        int rowsThatFit() override { return 15; }
    };
    auto database = connectDatabase({.database = fromUtf8(salesFile())});
    const std::shared_ptr<Database> connection = std::move(*database);
    for (auto _ : state) {
        const double before = megabytesInUse();
        DataFixture control({{.name = u"id", .type = RVColumnType::Long},
                             {.name = u"price", .type = RVColumnType::Number},
                             {.name = u"customer", .type = RVColumnType::Char, .length = 40},
                             {.name = u"city", .type = RVColumnType::Char, .length = 40}});
        control.table->source.kind = RVTableSource::Kind::Retrieve;
        control.table->source.text = fewColumns;
        // With this setting the retrieve returns after 15 of the million rows. The view must be
        // set before the call, since it tells how many rows fit.
        control.table->source.retrieveAsNeeded = true;
        control.table->transaction.bound = connection;
        control.view = std::make_unique<Window>();
        if (rvTableRetrieve(control) != 15) return state.SkipWithError("the rows can't be read");
        state.counters["MB"] = megabytesInUse() - before;
    }
}
BENCHMARK(retrieveFirstRows)->Unit(benchmark::kMillisecond);

}  // namespace
