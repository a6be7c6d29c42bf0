/*
 * Times the layout of reports with fixed, grouped and automatic row heights, a new layout after an
 * edit, and two kinds of lookup: the rows of a group and the line at a height. report() compiles a
 * definition and fills its only column, and pages() lays out such a report in pages again and
 * again. The benchmarks with groups write the group breaks themselves, after the rows are stored,
 * so finding breaks isn't measured.
 */
#include "layout/layout.h"

#include <benchmark/benchmark.h>

#include <memory>
#include <string>

#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/row_range.h"
#include "platform/draw/text_layout.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// Has 61 characters, more than the 59 that the longest row shows. It is put between single quotes
// in an expression, so it must not contain one.
constexpr std::u16string_view words = u"Rows are as high as the text that they show, whatever it says";

// Puts the statements in place of the {} in the definition, after the table.
std::unique_ptr<RVInstance> report(std::u16string_view statements, int rows) {
    auto instance = compileReport(withValues({statements}, uR"(
        release 10.5;
        table(column=(type=long name=a dbname="a"))
        {})"));
    RowSet& set = instance->table->rows();
    for (int i = 0; i < rows; ++i) {
        set.primary.push_back(set.newRow());
        // The values run from 0 to 59 and start again. The reports with automatic height use them
        // as the number of characters to show.
        set.storeValue(*set.primary.back(), 1, static_cast<double>(i % 60));
    }
    return instance;
}

void pages(benchmark::State& state, RVInstance& instance) {
    const LayoutRequest request{.medium = LayoutRequest::Medium::Pages, .height = 1000};
    // Don't measure the first use of memory, which is slow in a virtual machine.
    state.counters["pages"] = layout(instance, request).pages();
    // The layout is also destroyed within the iteration, so freeing its memory is part of the
    // time.
    for (auto _ : state) benchmark::DoNotOptimize(layout(instance, request));
    state.SetItemsProcessed(state.iterations() * instance.table->rowCount());
}

void LayoutFixedRows(benchmark::State& state) {
    auto instance = report(u"rowvane(units=1) header(height=40) detail(height=20)", 1'000'000);
    pages(state, *instance);
}

// Makes 100,000 groups of ten rows, which start at the rows 0, 10, 20 and so on. The values in
// column a change with every row, so these breaks don't follow from the data.
std::unique_ptr<RVInstance> groupedReport() {
    constexpr int rows = 1'000'000, rowsInGroup = 10;
    constexpr const char16_t* bands = uR"(
        rowvane(units=1) header(height=40) detail(height=20)
        group(level=1 by=("a") header.height=30 trailer.height=20))";
    auto instance = report(bands, rows);
    for (int row = 0; row < rows; row += rowsInGroup) instance->groupBreaks.starts.push_back({row, 0});
    // Records the state of the table to which the breaks belong. It is taken after the last row is
    // stored, so that the breaks count as up to date.
    instance->groupBreaks.found = instance->table->now();
    return instance;
}

void LayoutGroupedRows(benchmark::State& state) {
    auto instance = groupedReport();
    pages(state, *instance);
}

// Finds the rows for one graph in each group.
void FindRowsOfGroups(benchmark::State& state) {
    constexpr std::int32_t rowsInGroup = 2, level = 1;
    // The argument is the number of groups: 10,000 groups give 20,000 rows. The second size has
    // ten times as many, which shows whether the time for one group grows with the table.
    const auto rows = static_cast<std::int32_t>(state.range(0)) * rowsInGroup;
    auto instance = report(u"group(level=1 by=(\"a\"))", rows);
    for (std::int32_t row = 0; row < rows; row += rowsInGroup)
        instance->groupBreaks.starts.push_back({row, 0});
    instance->groupBreaks.found = instance->table->now();
    const AtRow at(*instance);
    for (auto _ : state)
        for (std::int32_t row = 0; row < rows; row += rowsInGroup) {
            // rowsOfRange is given no row, only the instance and the level, so the current row
            // must be set first.
            at.moveTo(row);
            benchmark::DoNotOptimize(rowsOfRange(*instance, level));
        }
}

constexpr int autosizedRows = 100'000;

std::unique_ptr<RVInstance> autosizedReport() {
    // The {} is filled with the words here, and report() then puts the whole result into its own
    // definition. Each row shows the first a characters, so the heights differ from row to row.
    const std::u16string growingText = withValues({words}, uR"=(
        rowvane(units=1) header(height=40) detail(height=20 height.autosize=yes)
        text(band=detail x="0" y="0" width="100" height="18" height.autosize=yes font.height="12"
            text="~tleft('{}', a)"))=");
    return report(growingText, autosizedRows);
}

void LayoutAutosizedRows(benchmark::State& state) {
    auto instance = autosizedReport();
    pages(state, *instance);
}

void LayoutAfterAnEdit(benchmark::State& state) {
    auto instance = autosizedReport();
    LayoutRequest request{.height = 1000};
    RVLayout before = layout(*instance, request);
    // The request only points to the earlier layout, so that layout must exist as long as the loop
    // runs.
    request.previous = &before;
    // Says that one row, at 500, was replaced by one row. No value really changes, so the same
    // earlier layout fits every iteration.
    request.changed = {.first = 500, .before = 1, .now = 1};
    for (auto _ : state) benchmark::DoNotOptimize(layout(*instance, request));
    // Counts all rows of the report, not only the changed one, so the rate can be compared with
    // LayoutAutosizedRows.
    state.SetItemsProcessed(state.iterations() * autosizedRows);
}

// Only measures the texts of the rows with automatic height, for comparison.
void LimitMeasuredTexts(benchmark::State& state) {
    // The font height, the width of 100 and the lengths of 0 to 59 characters are those of
    // autosizedReport.
    const RealFont& font = *shrFontCreate({.height = 12});
    for (auto _ : state) {
        int height = 0;
        for (int i = 0; i < autosizedRows; ++i)
            height += measureText({.font = &font}, words.substr(0, static_cast<std::size_t>(i) % 60), 100,
                                  DT_WORDBREAK)
                          .height;
        benchmark::DoNotOptimize(height);
    }
    state.SetItemsProcessed(state.iterations() * autosizedRows);
}

void FindRowAtPlace(benchmark::State& state) {
    auto instance = groupedReport();
    RVLayout laidOut = layout(*instance, {.medium = LayoutRequest::Medium::Pages, .height = 1000});
    std::int64_t y = 0;
    for (auto _ : state) {
        // Jumps far ahead each time, so that neighbouring lines aren't looked up one after
        // another. With a height of 20,000,000, y would be 7,654,321, then 15,308,642, then
        // 2,962,963.
        y = (y + 7'654'321) % laidOut.height();
        benchmark::DoNotOptimize(laidOut.lineAt(y));
    }
}

}  // namespace

BENCHMARK(LayoutFixedRows)->Unit(benchmark::kMillisecond);
BENCHMARK(LayoutGroupedRows)->Unit(benchmark::kMillisecond);
BENCHMARK(FindRowsOfGroups)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(LayoutAutosizedRows)->Unit(benchmark::kMillisecond);
BENCHMARK(LayoutAfterAnEdit)->Unit(benchmark::kMillisecond);
BENCHMARK(LimitMeasuredTexts)->Unit(benchmark::kMillisecond);
BENCHMARK(FindRowAtPlace);
