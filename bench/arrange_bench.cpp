// What happens to a million rows when they have come: filter, groups on three levels, and their sums.
#include <benchmark/benchmark.h>

#include <stdexcept>

#include "core/compile.h"
#include "core/describe.h"
#include "core/table_block.h"
#include "data/arrange.h"

namespace rowvane {
namespace {

constexpr int rows = 1'000'000;

std::unique_ptr<RVInstance> report(std::u16string_view statements) {
    auto instance =
        rvCompile(std::u16string(
                      u"release 10.5; rowvane(units=1) detail(height=20) table(column=(type=long name=a "
                      u"dbname=\"a\") column=(type=long name=b dbname=\"b\") column=(type=number name=amount "
                      u"dbname=\"amount\")) ")
                      .append(statements));
    if (!instance) throw std::runtime_error("the definition doesn't compile");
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
    auto instance = report(
        u"group(level=1 by=(\"a\")) group(level=2 by=(\"b\")) group(level=3 by=(\"amount > 20\")) "
        u"compute(band=detail name=s1 expression=\"sum(amount for group 1)\" x=\"0\" y=\"0\" width=\"9\" "
        u"height=\"9\") "
        u"compute(band=detail name=s2 expression=\"sum(amount for group 2)\" x=\"0\" y=\"0\" width=\"9\" "
        u"height=\"9\") "
        u"compute(band=detail name=s3 expression=\"sum(amount for group 3)\" x=\"0\" y=\"0\" width=\"9\" "
        u"height=\"9\")");
    for (auto _ : state) {
        rvGroupsRecalc(*instance);
        benchmark::DoNotOptimize(rvDescribe(*instance, u"evaluate('s1 + s2 + s3', 1000000)"));
    }
}
BENCHMARK(groupAndSum)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace rowvane
