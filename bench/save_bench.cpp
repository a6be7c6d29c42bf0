#include <benchmark/benchmark.h>

#include "bench/sales.h"
#include "core/compile.h"
#include "core/table_block.h"
#include "data/retrieve.h"
#include "platform/text/text.h"
#include "saveas/save_as.h"

using namespace rowvane;

namespace {

std::string target() {
    return salesFile() + ".out";
}

std::unique_ptr<RVInstance> retrieveSales() {
    auto instance = rvCompile(
        u"release 10.5; rowvane(units=1) table("
        u"column=(type=long name=id dbname=\"id\") column=(type=long name=amount dbname=\"amount\")"
        u"column=(type=number name=price dbname=\"price\") column=(type=date name=day dbname=\"day\")"
        u"column=(type=char(40) name=customer dbname=\"customer\")"
        u"column=(type=char(40) name=city dbname=\"city\")"
        u"column=(type=char(40) name=product dbname=\"product\")"
        u"column=(type=char(80) name=remark dbname=\"remark\") retrieve=\"SELECT * FROM sale\")");
    if (!instance) return nullptr;
    Result<std::unique_ptr<Database>> database = connectDatabase({.database = fromUtf8(salesFile())});
    instance->table->transaction.bound = std::move(*database);
    return rvTableRetrieve(*instance) == salesCount ? std::move(instance) : nullptr;
}

void saveAs(benchmark::State& state, std::int32_t type) {
    static auto instance = retrieveSales();
    for (auto _ : state)
        if (!instance || !rvSaveAs(*instance, {fromUtf8(target()), type, 4}))
            return state.SkipWithError("the rows can't be saved");
    std::filesystem::remove(target());
}
BENCHMARK_CAPTURE(saveAs, csv, RV_SAVE_CSV)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(saveAs, sql, RV_SAVE_SQL)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(saveAs, sylk, RV_SAVE_SYLK)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(saveAs, dif, RV_SAVE_DIF)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
