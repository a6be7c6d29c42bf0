// Measures compiling definitions, as when a report is opened. 500 objects may take 5 ms.
#include <benchmark/benchmark.h>

#include "core/definition/compile.h"

namespace rowvane {
namespace {

std::u16string definition(int objects) {
    constexpr const char16_t* heading = uR"(
        text(band=header text="City" x="10" y="4" width="90" height="18" alignment="2" font.face="Arial"
            font.height="-10" font.weight="700"))";
    constexpr const char16_t* column = uR"=(
        column(band=detail id=1 x="10" y="0" width="90" height="18" color="0~tif(amount > 10, 255, 0)"
            font.face="Arial" font.height="-10"))=";
    std::u16string text = uR"(
        release 10.5; rowvane(units=1) header(height=40) detail(height=20)
        table(column=(type=char(20) name=city dbname="city")
            column=(type=number name=amount dbname="amount")
            retrieve="SELECT city, amount FROM sale"))";
    for (int i = 0; i < objects; ++i) text += i % 2 ? column : heading;
    return text;
}

void compileObjects(benchmark::State& state) {
    const std::u16string text = definition(static_cast<int>(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(rowvane::compileDefinition(text));
}
BENCHMARK(compileObjects)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace rowvane
