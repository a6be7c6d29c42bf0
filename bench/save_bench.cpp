/*
 * Measures saving a million sales in several formats and loading them again, with plain writes and
 * the SQLite shell for comparison. retrieveSales() supplies the rows. The loading benchmarks first
 * save their own file, and then clear the rows before each iteration with the clock paused, so
 * each load starts with an empty table. Output files are removed after use, except the CSV file,
 * which a later benchmark reads and which exists until the program ends.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <fstream>

#include "bench/sales.h"
#include "core/rows/table_block.h"
#include "data/retrieve/retrieve.h"
#include "platform/storage/container.h"
#include "platform/text/text.h"
#include "rowvane/file_formats.h"
#include "saveas/import.h"
#include "saveas/save_as.h"
#include "snapshot/load_snapshot.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// Shared by the benchmarks for saving and snapshots, which run one after another and remove the
// file when they finish.
std::string target() {
    return salesFile() + ".out";
}

// Measures the largest amount of memory in use since the object was created, minus the amount at that time.
class PeakMemory {
 public:
    // The order matters: free memory is returned to the system first, because work that reuses it
    // would not raise the peak. Then the peak is reset, and only then is it read as the base.
    PeakMemory() {
        malloc_trim(0);
        // The temporary stream is closed at the end of the statement, so the reset has taken place
        // before the next line reads the peak.
        std::ofstream("/proc/self/clear_refs") << 5;  // resets the peak
        before_ = peak();
    }
    double megabytes() const { return peak() - before_; }

 private:
    // Reads the status word by word up to VmHWM, the largest resident size so far, which is
    // followed by a number in kB: 512000 gives 512. Without that entry the result is 0.
    static double peak() {
        std::ifstream status("/proc/self/status");
        std::string word;
        double kilobytes = 0;
        while (status >> word && word != "VmHWM:") continue;
        status >> kilobytes;
        return kilobytes / 1e3;
    }

    double before_ = 0;
};

// Returns null unless the full number of sales was read, so callers check the result before using
// it. The settings are added to the definition after the table.
std::unique_ptr<RVInstance> retrieveSales(const std::u16string& settings = u"") {
    auto instance = compileReport(withValues({fromUtf8(salesTable), settings}, uR"(
        release 10.5; rowvane(units=1)
        {}
        {})"));
    Result<std::unique_ptr<Database>> database = connectDatabase({.database = fromUtf8(salesFile())});
    instance->table->transaction.bound = std::move(*database);
    return rvTableRetrieve(*instance) == salesCount ? std::move(instance) : nullptr;
}

void saveAs(benchmark::State& state, std::int32_t type) {
    // The library can call this function several times, and it is registered for five formats. The
    // static keeps one set of rows for all these calls.
    static auto instance = retrieveSales();
    // Created after the rows are retrieved, so they belong to the base and only the memory needed
    // for saving is shown.
    const PeakMemory memory;
    for (auto _ : state)
        if (!instance || !saveRowsAs(*instance, {fromUtf8(target()), type, RV_UTF8}))
            return state.SkipWithError("the rows can't be saved");
    state.counters["MB"] = memory.megabytes();
    std::filesystem::remove(target());
}
BENCHMARK_CAPTURE(saveAs, csv, RV_SAVE_CSV)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(saveAs, sql, RV_SAVE_SQL)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(saveAs, sylk, RV_SAVE_SYLK)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(saveAs, dif, RV_SAVE_DIF)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(saveAs, xml, RV_SAVE_XML)->Unit(benchmark::kMillisecond)->UseRealTime();

// Writes the same bytes, one row at a time, for comparison.
void writeXmlRowByRow(benchmark::State& state) {
    auto instance = retrieveSales();
    if (!instance || !saveRowsAs(*instance, {fromUtf8(target()), RV_SAVE_XML, RV_UTF8}))
        return state.SkipWithError("the rows can't be saved");
    // The pieces below are views into this string, so it must outlive them.
    const std::string document = *readFile(target());
    constexpr std::string_view tagEnd = "_row>";  // at the end of the start tag and of the end tag
    std::vector<std::string_view> rows;
    for (std::string_view rest = document; !rest.empty(); rest.remove_prefix(rows.back().size())) {
        // Finds the second tag end, which closes the row: in "<a_row>1</a_row>" the matches are at
        // 2 and 11, and the piece is 11 + 5 = 16 long. Text before the first row goes with that
        // row. If there is no match, npos + 1 is 0, and the second search finds nothing either.
        const std::size_t end = rest.find(tagEnd, rest.find(tagEnd) + 1);
        // npos is passed on unchanged, so that the rest of the document becomes the last piece.
        // Adding the size to it would wrap around to 4.
        rows.push_back(rest.substr(0, end == rest.npos ? end : end + tagEnd.size()));
    }
    for (auto _ : state) {
        std::FILE* file = std::fopen(target().c_str(), "wb");
        for (std::string_view row : rows) std::fwrite(row.data(), 1, row.size(), file);
        std::fclose(file);
    }
    // Counts the pieces, including the one that holds the end of the document.
    state.counters["rows"] = static_cast<double>(rows.size());
    state.counters["MB"] = static_cast<double>(document.size()) / 1e6;
    std::filesystem::remove(target());
}
BENCHMARK(writeXmlRowByRow)->Unit(benchmark::kMillisecond)->UseRealTime();

// Saves a snapshot file, which contains the original values of changed rows.
void saveSnapshot(benchmark::State& state) {
    // Separate from the rows in saveAs(), which has a static of its own.
    static auto instance = retrieveSales();
    for (auto _ : state)
        if (!instance || !saveRowsAs(*instance, {fromUtf8(target()), RV_SAVE_SNAPSHOT}))
            return state.SkipWithError("the rows can't be saved");
    // The size of the file here, not the memory used as in saveAs().
    state.counters["MB"] = static_cast<double>(std::filesystem::file_size(target())) / 1e6;
    std::filesystem::remove(target());
}
BENCHMARK(saveSnapshot)->Unit(benchmark::kMillisecond)->UseRealTime();

// Writes the same number of bytes, for comparison.
void writeAsManyBytes(benchmark::State& state) {
    auto instance = retrieveSales();
    if (!instance || !saveRowsAs(*instance, {fromUtf8(target()), RV_SAVE_SNAPSHOT}))
        return state.SkipWithError("the rows can't be saved");
    // Saves a snapshot once, before the loop, just to learn its size.
    const auto size = static_cast<std::size_t>(std::filesystem::file_size(target()));
    const std::string piece(64000, 'x');
    for (auto _ : state) {
        Result<OutputFile> file = OutputFile::create(target());
        // substr shortens the last piece: 100,000 bytes are written as 64,000 and 36,000.
        for (std::size_t done = 0; done < size; done += piece.size())
            file->write(std::string_view(piece).substr(0, size - done));
        if (!file->close()) return state.SkipWithError("the bytes can't be written");
    }
    std::filesystem::remove(target());
}
BENCHMARK(writeAsManyBytes)->Unit(benchmark::kMillisecond)->UseRealTime();

// Opening the storage is timed together with loading, and the row count is compared to detect an
// incomplete load.
void loadSnapshotRows(benchmark::State& state) {
    auto instance = retrieveSales();
    if (!instance || !saveRowsAs(*instance, {fromUtf8(target()), RV_SAVE_SNAPSHOT}))
        return state.SkipWithError("the rows can't be saved");
    for (auto _ : state) {
        state.PauseTiming();
        // Removes the retrieved rows in the first iteration and the loaded ones in the later
        // iterations.
        instance->table->data().clear();
        state.ResumeTiming();
        Result<Held<RVStorage>> storage = openStorageFile(fromUtf8(target()));
        if (!storage || !loadData(*instance, **storage) || instance->table->rowCount() != salesCount)
            return state.SkipWithError("the rows can't be loaded");
    }
    std::filesystem::remove(target());
}
BENCHMARK(loadSnapshotRows)->Unit(benchmark::kMillisecond);

// The file is written before the import is measured, and also used for the SQLite shell.
const std::string& csvFile() {
    static const struct File {
        // Calling salesFile() here completes its static object first, so that object is also
        // destroyed after this one.
        std::string path = salesFile() + ".csv";
        ~File() { std::filesystem::remove(path); }
    } file;
    return file.path;
}

// Saves the sales to the file in the given format and imports them into the same instance, so the
// settings apply to both directions.
void import(benchmark::State& state, const std::string& file, std::int32_t type,
            const std::u16string& settings = u"") {
    auto instance = retrieveSales(settings);
    if (!instance || !saveRowsAs(*instance, {fromUtf8(file), type, RV_UTF8}))
        return state.SkipWithError("the rows can't be saved");
    // Clears the rows before the memory is measured. Otherwise they would be part of the base and
    // hide what the import needs.
    instance->table->data().clear();
    const PeakMemory memory;
    for (auto _ : state) {
        state.PauseTiming();
        instance->table->data().clear();
        state.ResumeTiming();
        // The type isn't passed on; the import gets only the path.
        if (importRows(*instance, ImportSource{.source = fromUtf8(file)}) != salesCount)
            return state.SkipWithError("the rows can't be imported");
    }
    state.counters["MB"] = memory.megabytes();
}
void importCsv(benchmark::State& state) {
    import(state, csvFile(), RV_SAVE_CSV);
}
BENCHMARK(importCsv)->Unit(benchmark::kMillisecond);
void importXml(benchmark::State& state) {
    const std::string file = salesFile() + ".xml";
    import(state, file, RV_SAVE_XML);
    std::filesystem::remove(file);
}
BENCHMARK(importXml)->Unit(benchmark::kMillisecond);
// The settings name the template for the export as well as the import, because import() writes the
// file with the same instance. The detail element is repeated for each row, and the text in its
// elements names the columns.
void importXmlByTemplate(benchmark::State& state) {
    const std::string file = salesFile() + ".xml";
    import(state, file, RV_SAVE_XML, uR"(
        import.xml(useTemplate="t")
        export.xml(useTemplate="t" template=(name="t" xml="
            <sales><sale __qfband='detail'><id>id</id><amount>amount</amount><price>price</price>
            <day>day</day><customer>customer</customer><city>city</city><product>product</product>
            <remark>remark</remark></sale></sales>")))");
    std::filesystem::remove(file);
}
BENCHMARK(importXmlByTemplate)->Unit(benchmark::kMillisecond);

// Imports the same file into a table with the SQLite shell, for comparison.
void sqliteShellImportsCsv(benchmark::State& state) {
    const char* createTable = "CREATE TABLE sale (id INTEGER, amount INTEGER, price DOUBLE, day DATE, "
                              "customer TEXT, city TEXT, product TEXT, remark TEXT)";
    // Each iteration starts a new shell with a database in memory, so the table is empty again,
    // and the time includes starting the process.
    const std::string command =
        withValues({createTable, csvFile()}, "sqlite3 :memory: '{}' '.import --csv {} sale'");
    for (auto _ : state)
        if (std::system(command.c_str()) != 0) return state.SkipWithError("the shell fails");
}
// The work happens in a child process, whose CPU time isn't counted for this one, so elapsed time
// is used.
BENCHMARK(sqliteShellImportsCsv)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
