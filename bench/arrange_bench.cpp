// Measures what happens to a million rows after they were retrieved: filtering, grouping on three levels, and
// computing the sums of the groups.
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include "control/window_procedure.h"
#include "core/control_view.h"
#include "core/definition/describe.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/editing/item.h"
#include "data/editing/row_edit.h"
#include "platform/window/window.h"
#include "platform/window/window_messages.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

namespace rowvane {
namespace {

constexpr int rows = 1'000'000;

std::unique_ptr<RVInstance> report(std::u16string_view statements) {
    auto instance = compileReport(withValues({statements}, uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=long name=a dbname="a")
            column=(type=long name=b dbname="b")
            column=(type=number name=amount dbname="amount"))
        {})"));
    RowSet& set = instance->table->data();
    for (int i = 0; i < rows; ++i) {
        RVRowRecord* row = set.newRow();
        set.primary.push_back(row);
        set.storeValue(*row, 1, i / 10'000);
        set.storeValue(*row, 2, i / 100);
        set.storeValue(*row, 3, i % 97 * 0.5);
    }
    return instance;
}

void filterRows(benchmark::State& state) {
    auto instance = report(u"");
    rvFilterSet(*instance, u"amount > 10 and b <> 7");
    for (auto _ : state) rvFilterApply(*instance);
}
BENCHMARK(filterRows)->Unit(benchmark::kMillisecond);

void groupAndSum(benchmark::State& state) {
    auto instance = report(uR"=(
        group(level=1 by=("a"))
        group(level=2 by=("b"))
        group(level=3 by=("amount > 20"))
        compute(band=detail name=s1 expression="sum(amount for group 1)" x="0" y="0" width="9" height="9")
        compute(band=detail name=s2 expression="sum(amount for group 2)" x="0" y="0" width="9" height="9")
        compute(band=detail name=s3 expression="sum(amount for group 3)"
            x="0" y="0" width="9" height="9"))=");
    for (auto _ : state) {
        rvGroupsRecalc(*instance);
        benchmark::DoNotOptimize(describeProperties(*instance, u"evaluate('s1 + s2 + s3', 1000000)"));
    }
}
BENCHMARK(groupAndSum)->Unit(benchmark::kMillisecond);

constexpr std::u16string_view sumsByGroup = uR"=(
    group(level=1 by=("a"))
    group(level=2 by=("b"))
    compute(band=trailer.1 name=s1 expression="sum(amount for group 1)" x="0" y="0" width="9" height="9")
    compute(band=trailer.2 name=s2 expression="sum(amount for group 2)" x="0" y="0" width="9" height="9")
    compute(band=summary name=s expression="sum(amount for all)" x="0" y="0" width="9" height="9"))=";

void sumByGroup(benchmark::State& state) {
    auto instance = report(sumsByGroup);
    for (auto _ : state) {
        rvGroupsRecalc(*instance);
        benchmark::DoNotOptimize(describeProperties(*instance, u"evaluate('s2', 1000000)"));
    }
}
BENCHMARK(sumByGroup)->Unit(benchmark::kMillisecond);

void sumByGroupInSqlite(benchmark::State& state) {
    sqlite3* database = nullptr;
    sqlite3_open(":memory:", &database);
    const char* fill = R"(
        CREATE TABLE t (a INTEGER, b INTEGER, amount REAL);
        WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 999999)
            INSERT INTO t SELECT i / 10000, i / 100, i % 97 * 0.5 FROM n)";
    sqlite3_exec(database, fill, nullptr, nullptr, nullptr);
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(database, "SELECT a, b, sum(amount) FROM t GROUP BY a, b", -1, &statement, nullptr);
    for (auto _ : state) {
        while (sqlite3_step(statement) == SQLITE_ROW)
            benchmark::DoNotOptimize(sqlite3_column_double(statement, 2));
        sqlite3_reset(statement);
    }
    sqlite3_finalize(statement);
    sqlite3_close(database);
}
BENCHMARK(sumByGroupInSqlite)->Unit(benchmark::kMillisecond);

// The control has a window, and the totals are read as for painting.
void changeItemUnderSums(benchmark::State& state) {
    RVInstance& instance = *report(sumsByGroup).release();
    arrangeRows(instance);
    const WindowHandle window =
        createWindow({.className = controlWindowClass(),
                      .style = WS_VISIBLE,
                      .width = 600,
                      .height = 800,
                      .parameter = reinterpret_cast<void*>(std::uintptr_t{instance.id})});
    instance.view->bringUpToDate();
    int row = 0;
    for (auto _ : state) {
        row = row % rows + 1;
        rvItemSetTyped(instance, {row, 3}, row * 0.25);
        instance.view->bringUpToDate();
        for (const char16_t* total : {u"evaluate('s1', 1)", u"evaluate('s2', 1)", u"evaluate('s', 1)"})
            benchmark::DoNotOptimize(describeProperties(instance, total));
    }
    destroyWindow(window);
}
BENCHMARK(changeItemUnderSums)->Unit(benchmark::kMillisecond);

// Sets the items one by one without a window, as scripts do. One subtotal is read at the end.
void fillItemByItem(benchmark::State& state, std::u16string_view group, const char16_t* total) {
    constexpr int added = 100'000;
    for (auto _ : state) {
        auto instance = compileReport(withValues({group}, uR"(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type=long name=a dbname="a") column=(type=number name=n dbname="n"))
            {})"));
        for (int row = 1; row <= added; ++row) {
            rvTableInsertRow(*instance, 0, RVBuffer::Primary);
            rvItemSetTyped(*instance, {row, 1}, row / 10);
            rvItemSetTyped(*instance, {row, 2}, row * 0.25);
        }
        benchmark::DoNotOptimize(describeProperties(*instance, total));
    }
}
BENCHMARK_CAPTURE(fillItemByItem, plain, u"", u"evaluate('sum(n for all)', 1)")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(fillItemByItem, grouped, u"group(level=1 by=(\"a\"))", u"evaluate('sum(n for group 1)', 1)")
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace rowvane
