// Compares a crosstab of a million rows with GROUP BY in the database.
#include <benchmark/benchmark.h>

#include <stdexcept>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/retrieve/retrieve.h"
#include "layout/control_setup.h"
#include "tests/support/compile_report.h"

namespace rowvane {
namespace {

void run(Database& database, std::u16string_view statement, int expectedRows = 0) {
    auto cursor = database.openCursor();
    if (!cursor->prepare(statement) || !cursor->describe() || !cursor->execute())
        throw std::runtime_error("the statement fails");
    int rows = 0;
    while (*cursor->fetch() == DbCursor::Fetched::Row) ++rows;
    if (rows != expectedRows) throw std::runtime_error("other rows were expected");
}

const std::shared_ptr<Database>& sales() {
    static const std::shared_ptr<Database> database = [] {
        std::shared_ptr<Database> made = std::move(*connectDatabase({.database = u":memory:"}));
        run(*made, u"CREATE TABLE sale (town TEXT, year INTEGER, amount REAL)");
        run(*made, uR"(
            WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 999999)
                INSERT INTO sale
                    SELECT 'Town ' || (i * 7919 % 100), 1990 + i / 100 % 30, i % 97 * 0.5 FROM n)");
        return made;
    }();
    return database;
}

void crosstabOfManyRows(benchmark::State& state) {
    auto crosstab = compileReport(uR"=(
        release 10.5; rowvane(processing=4 crosstab.dynamic=yes)
        table(retrieve="SELECT town, year, amount FROM sale")
        crosstab(band=foreground columns="year" rows="town" values="sum(amount for crosstab)"))=");
    crosstab->table->transaction.bound = sales();
    setUpDataStore(*crosstab);
    for (auto _ : state)
        if (rvTableRetrieve(*crosstab) != 100) throw std::runtime_error("there are 100 towns");
}
BENCHMARK(crosstabOfManyRows)->Unit(benchmark::kMillisecond);

void groupByInDatabase(benchmark::State& state) {
    sales();
    for (auto _ : state) run(*sales(), u"SELECT town, year, sum(amount) FROM sale GROUP BY town, year", 3000);
}
BENCHMARK(groupByInDatabase)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace rowvane
