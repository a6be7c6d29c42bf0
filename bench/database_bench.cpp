#include <benchmark/benchmark.h>
#include <sqlite3.h>
#include <unistd.h>

#include <array>
#include <cstring>
#include <filesystem>

#include "platform/database.h"
#include "platform/text.h"

using namespace rowvane;

namespace {

constexpr int rowCount = 1'000'000;
constexpr const char* query = "SELECT * FROM sale";

// A file with a million sales, for as long as the program runs.
const std::string& salesFile() {
    static const struct File {
        std::string path =
            std::filesystem::temp_directory_path() / ("rowvane-bench-" + std::to_string(getpid()) + ".db");
        File() {
            sqlite3* connection = nullptr;
            sqlite3_open(path.c_str(), &connection);
            std::string script =
                "CREATE TABLE sale (id INTEGER PRIMARY KEY, shop INTEGER, amount INTEGER, price DOUBLE,"
                " weight DOUBLE, day DATE, customer VARCHAR(40), remark VARCHAR(80));"
                "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
                std::to_string(rowCount) +
                ") INSERT INTO sale SELECT i, i % 50, i % 7, i * 0.37, i / 3.0, date('2020-01-01', i % 900 "
                "|| ' days'),"
                " 'customer ' || i % 1000, CASE i % 3 WHEN 0 THEN NULL ELSE 'delivered on time ' || i END "
                "FROM n;";
            sqlite3_exec(connection, script.c_str(), nullptr, nullptr, nullptr);
            sqlite3_close(connection);
        }
        ~File() { std::filesystem::remove(path); }
    } file;
    return file.path;
}

// The limit: SQLite's own loop that only copies the values. The layer may take 1.3 times as long.
void fetchWithBareSqlite(benchmark::State& state) {
    sqlite3* connection = nullptr;
    sqlite3_open_v2(salesFile().c_str(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    struct Cell {
        std::int64_t integer;
        double real;
        std::array<char, 128> text;
    };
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
                        const unsigned char* text = sqlite3_column_text(statement, column);
                        std::memcpy(cell.text.data(), text,
                                    static_cast<std::size_t>(sqlite3_column_bytes(statement, column)));
                        break;
                    }
                    default:
                        break;
                }
            }
            benchmark::DoNotOptimize(row);
        }
        sqlite3_finalize(statement);
    }
    sqlite3_close(connection);
    state.SetItemsProcessed(state.iterations() * rowCount);
}
BENCHMARK(fetchWithBareSqlite)->Unit(benchmark::kMillisecond);

void fetchThroughDatabase(benchmark::State& state) {
    Result<std::unique_ptr<Database>> database = connectDatabase({.database = fromUtf8(salesFile())});
    std::unique_ptr<DbCursor> cursor = (*database)->openCursor();
    for (auto _ : state) {
        bool ready = cursor->prepare(fromUtf8(query)) && cursor->describe() && cursor->execute();
        if (!ready) return state.SkipWithError("the query fails");
        while (true) {
            Result<DbCursor::Fetched> fetched = cursor->fetch();
            if (!fetched) return state.SkipWithError("a row can't be fetched");
            if (*fetched == DbCursor::Fetched::End) break;
            benchmark::DoNotOptimize(cursor->row().data());
        }
    }
    state.SetItemsProcessed(state.iterations() * rowCount);
}
BENCHMARK(fetchThroughDatabase)->Unit(benchmark::kMillisecond);

}  // namespace
