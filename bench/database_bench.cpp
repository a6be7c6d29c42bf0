/*
 * Times reading all rows of the sale table, once with plain SQLite calls and once through a
 * DbCursor. Both sides run the same query on the file that salesFile() names. They connect before
 * the timed loop, so an iteration covers preparing the query and fetching its rows, but not
 * opening the file. Both report salesCount items for each iteration, so their rates can be
 * compared directly.
 */
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <array>
#include <cstring>

#include "bench/sales.h"
#include "platform/database/database.h"
#include "platform/text/text.h"

using namespace rowvane;

namespace {

constexpr const char* query = "SELECT * FROM sale";

// Copies the same values in a loop with SQLite, for comparison.
void fetchWithBareSqlite(benchmark::State& state) {
    sqlite3* connection = nullptr;
    sqlite3_open_v2(salesFile().c_str(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    struct Cell {
        std::int64_t integer;
        double real;
        std::array<char, 128> text;
    };
    // One row of cells serves the whole run, so copying a value needs no allocation.
    std::array<Cell, 8> row;
    for (auto _ : state) {
        sqlite3_stmt* statement = nullptr;
        sqlite3_prepare_v2(connection, query, -1, &statement, nullptr);
        while (sqlite3_step(statement) == SQLITE_ROW) {
            for (int column = 0; column < 8; ++column) {
                Cell& cell = row[static_cast<std::size_t>(column)];
                switch (sqlite3_column_type(statement, column)) {
                    case SQLITE_INTEGER:
                        cell.integer = sqlite3_column_int64(statement, column);
                        break;
                    case SQLITE_FLOAT:
                        cell.real = sqlite3_column_double(statement, column);
                        break;
                    case SQLITE_TEXT: {
                        // The text is requested before its size. sqlite3_column_text may convert
                        // the value, and sqlite3_column_bytes then returns the length of the
                        // converted text.
                        const unsigned char* text = sqlite3_column_text(statement, column);
                        std::memcpy(cell.text.data(), text,
                                    static_cast<std::size_t>(sqlite3_column_bytes(statement, column)));
                        break;
                    }
                    // NULL and blobs copy nothing, so the cell keeps what it held before.
                    default:
                        break;
                }
            }
            // Makes the compiler treat the row as used. Otherwise it could drop the copies above.
            benchmark::DoNotOptimize(row);
        }
        sqlite3_finalize(statement);
    }
    sqlite3_close(connection);
    state.SetItemsProcessed(state.iterations() * salesCount);
}
BENCHMARK(fetchWithBareSqlite)->Unit(benchmark::kMillisecond);

void fetchThroughDatabase(benchmark::State& state) {
    Result<std::unique_ptr<Database>> database = connectDatabase({.database = fromUtf8(salesFile())});
    std::unique_ptr<DbCursor> cursor = (*database)->openCursor();
    for (auto _ : state) {
        // The steps depend on each other, and && stops at the first that fails. The cursor is kept
        // between iterations, but the query is prepared again each time, as on the SQLite side.
        bool ready = cursor->prepare(fromUtf8(query)) && cursor->describe() && cursor->execute();
        if (!ready) return state.SkipWithError("the query fails");
        while (true) {
            Result<DbCursor::Fetched> fetched = cursor->fetch();
            if (!fetched) return state.SkipWithError("a row can't be fetched");
            // The end of the rows is a successful result with its own value, so it is checked
            // apart from a failed fetch.
            if (*fetched == DbCursor::Fetched::End) break;
            benchmark::DoNotOptimize(cursor->row().data());
        }
    }
    state.SetItemsProcessed(state.iterations() * salesCount);
}
BENCHMARK(fetchThroughDatabase)->Unit(benchmark::kMillisecond);

}  // namespace
