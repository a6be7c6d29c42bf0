/*
 * Times formatting a number and a date, each beside the function of the C library that does
 * similar work, and then adding and dividing decimals. The formats are compiled before the loops,
 * so only their use is timed. The formatted values change with each iteration, so no call repeats
 * the one before it.
 */
#include <benchmark/benchmark.h>

#include <cstdio>
#include <ctime>
#include <string>

#include "platform/values/display_format.h"

using namespace rowvane;

namespace {

void formatNumber(benchmark::State& state) {
    auto format = shrFormatCompileNumber(u"#,##0.00");
    std::u16string out;
    double value = 1234567.891;
    for (auto _ : state) {
        // The string is emptied, not replaced, so its memory can be used again.
        out.clear();
        shrFormatDouble(out, *format, value);
        benchmark::DoNotOptimize(out.data());
        value += 0.01;
    }
}
BENCHMARK(formatNumber);

void formatNumberBySnprintf(benchmark::State& state) {
    char out[64];
    double value = 1234567.891;
    for (auto _ : state) {
        // Writes 1234567.89 without separators between the thousands, so it does a little less
        // than the format above.
        std::snprintf(out, sizeof(out), "%.2f", value);
        benchmark::DoNotOptimize(out);
        value += 0.01;
    }
}
BENCHMARK(formatNumberBySnprintf);

void formatDate(benchmark::State& state) {
    auto format = shrFormatCompileDateTime(u"dd/mm/yyyy hh:mm:ss");
    std::u16string out;
    DateTime value = shrDateTimeMake(2003, 7, 4, 10, 30, 0);
    for (auto _ : state) {
        out.clear();
        shrFormatDateTime(out, *format, value);
        benchmark::DoNotOptimize(out.data());
        // Goes back to 0 after 59, so the time stays valid.
        value.second = (value.second + 1) % 60;
    }
}
BENCHMARK(formatDate);

void formatDateByStrftime(benchmark::State& state) {
    char out[64];
    // tm_mon counts from 0 and tm_year from 1900, so 6 and 103 mean July 2003, the same date as in
    // formatDate.
    std::tm value{.tm_min = 30, .tm_hour = 10, .tm_mday = 4, .tm_mon = 6, .tm_year = 103};
    for (auto _ : state) {
        std::strftime(out, sizeof(out), "%d/%m/%Y %H:%M:%S", &value);
        benchmark::DoNotOptimize(out);
        value.tm_sec = (value.tm_sec + 1) % 60;
    }
}
BENCHMARK(formatDateByStrftime);

void addDecimals(benchmark::State& state) {
    Decimal sum = shrDecimalFromLong(0), value = shrDecimalFromDouble(12.34);
    for (auto _ : state) {
        // Each sum depends on the one before, so no addition can be skipped.
        sum = sum + value;
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(addDecimals);

void divideDecimals(benchmark::State& state) {
    Decimal value = shrDecimalFromDouble(12.34), divisor = shrDecimalFromLong(7);
    for (auto _ : state) {
        // Makes the compiler assume that the divisor may have changed. Otherwise it could divide
        // once and reuse the quotient.
        benchmark::DoNotOptimize(divisor);
        Decimal quotient = value / divisor;
        benchmark::DoNotOptimize(quotient);
    }
}
BENCHMARK(divideDecimals);

}  // namespace
