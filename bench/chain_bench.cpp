// Measures scripts that read many rows.

#include <benchmark/benchmark.h>

#include <vector>

#include "rowvane/chains.h"
#include "tests/support/compile_control.h"

namespace {

constexpr std::int32_t rowCount = 100'000;

RVHandle report() {
    static const RVHandle control = [] {
        RVHandle made = compileControl(uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=char(20) name=region dbname="region")
                column=(type=number name=amount dbname="amount")
                column=(type=long name=year dbname="year")))");
        RVObjectStorage* root = rvCreateObjectStorage(made);
        const RVFunctionValue row[] = {{.type = RV_TEXT, .text = u"North"},
                                       {.type = RV_NUMBER, .number = 12.5},
                                       {.type = RV_LONG, .number = 2026}};
        const std::vector<RVFunctionValue> rows(rowCount, {.type = RV_LIST, .count = 3, .items = row});
        const RVFunctionValue all{.type = RV_LIST, .count = rowCount, .items = rows.data()};
        rvSetProperty(root, u"data", &all);
        rvDestroyObjectStorage(root);
        return made;
    }();
    return control;
}

void readAsOneList(benchmark::State& state) {
    RVObjectStorage* root = rvCreateObjectStorage(report());
    for (auto _ : state) {
        RVFunctionValue value;
        if (rvGetProperty(root, u"data", 1, &value) != 0 || value.count != rowCount)
            return state.SkipWithError("the rows can't be read");
        rvFreeValue(&value);
    }
    rvDestroyObjectStorage(root);
}
BENCHMARK(readAsOneList)->Unit(benchmark::kMillisecond);

// Reads the same items one by one, for comparison.
void readItemByItem(benchmark::State& state) {
    const RVHandle control = report();
    for (auto _ : state)
        for (std::int32_t row = 1; row <= rowCount; ++row) {
            char16_t text[21];
            double amount = 0, year = 0;
            rvGetItemString(control, row, 1, text, 21, RV_PRIMARY, 0);
            rvGetItemDouble(control, row, 2, &amount, RV_PRIMARY, 0);
            rvGetItemDouble(control, row, 3, &year, RV_PRIMARY, 0);
            benchmark::DoNotOptimize(text);
            benchmark::DoNotOptimize(amount + year);
        }
}
BENCHMARK(readItemByItem)->Unit(benchmark::kMillisecond);

}  // namespace
