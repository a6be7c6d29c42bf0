#include <benchmark/benchmark.h>

#include "bench/sales.h"
#include "core/compile.h"
#include "core/table_block.h"
#include "data/retrieve.h"
#include "platform/text/text.h"
#include "platform/storage/container.h"
#include "saveas/import.h"
#include "saveas/save_as.h"
#include "snapshot/load_snapshot.h"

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

// As snapshot files have them, with what they were before they were changed.
void saveSnapshot(benchmark::State& state) {
    static auto instance = retrieveSales();
    for (auto _ : state)
        if (!instance || !rvSaveAs(*instance, {fromUtf8(target()), RV_SAVE_SNAPSHOT}))
            return state.SkipWithError("the rows can't be saved");
    state.counters["MB"] = static_cast<double>(std::filesystem::file_size(target())) / 1e6;
    std::filesystem::remove(target());
}
BENCHMARK(saveSnapshot)->Unit(benchmark::kMillisecond)->UseRealTime();

// The limit: as many bytes.
void writeAsManyBytes(benchmark::State& state) {
    auto instance = retrieveSales();
    if (!instance || !rvSaveAs(*instance, {fromUtf8(target()), RV_SAVE_SNAPSHOT}))
        return state.SkipWithError("the rows can't be saved");
    const auto size = static_cast<std::size_t>(std::filesystem::file_size(target()));
    const std::string piece(64000, 'x');
    for (auto _ : state) {
        Result<OutputFile> file = OutputFile::create(target());
        for (std::size_t done = 0; done < size; done += piece.size())
            file->write(std::string_view(piece).substr(0, size - done));
        if (!file->close()) return state.SkipWithError("the bytes can't be written");
    }
    std::filesystem::remove(target());
}
BENCHMARK(writeAsManyBytes)->Unit(benchmark::kMillisecond)->UseRealTime();

void loadSnapshotRows(benchmark::State& state) {
    auto instance = retrieveSales();
    if (!instance || !rvSaveAs(*instance, {fromUtf8(target()), RV_SAVE_SNAPSHOT}))
        return state.SkipWithError("the rows can't be saved");
    for (auto _ : state) {
        state.PauseTiming();
        instance->table->data().clear();
        state.ResumeTiming();
        Result<Held<RVStorage>> storage = openStorageFile(fromUtf8(target()));
        if (!storage || !loadData(*instance, **storage) || instance->table->rowCount() != salesCount)
            return state.SkipWithError("the rows can't be loaded");
    }
    std::filesystem::remove(target());
}
BENCHMARK(loadSnapshotRows)->Unit(benchmark::kMillisecond);

std::string csvFile() {
    return salesFile() + ".csv";
}

void importCsv(benchmark::State& state) {
    auto instance = retrieveSales();
    if (!instance || !rvSaveAs(*instance, {fromUtf8(csvFile()), RV_SAVE_CSV, RV_UTF8}))
        return state.SkipWithError("the rows can't be saved");
    for (auto _ : state) {
        state.PauseTiming();
        instance->table->data().clear();
        state.ResumeTiming();
        if (rvImportFile(*instance, RVImportDescriptor{.source = fromUtf8(csvFile())}) != salesCount)
            return state.SkipWithError("the rows can't be imported");
    }
}
BENCHMARK(importCsv)->Unit(benchmark::kMillisecond);

// The limit: the same file into a table of the database.
void sqliteShellImportsCsv(benchmark::State& state) {
    const std::string command =
        "sqlite3 :memory: 'CREATE TABLE sale (id INTEGER, amount INTEGER, price DOUBLE, day DATE, customer TEXT,"
        " city TEXT, product TEXT, remark TEXT)' '.import --csv " +
        csvFile() + " sale'";
    for (auto _ : state)
        if (std::system(command.c_str()) != 0) return state.SkipWithError("the shell fails");
    std::filesystem::remove(csvFile());
}
BENCHMARK(sqliteShellImportsCsv)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
