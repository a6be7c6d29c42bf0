// Measures writing a tabular report with page headers and subtotals to a PDF file. There are two measurements
// for comparison: printCellsWithCairoAlone only writes the cells, and packAndWritePages compresses and writes
// the same pages.

#include <benchmark/benchmark.h>
#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "paint/print_job.h"
#include "platform/print/printer.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

namespace rowvane {

namespace {

// 50,000 rows in runs of 25 give 2,000 groups, so the report has 2,000 trailers with subtotals.
constexpr int rowCount = 50'000, columnCount = 8, rowsPerGroup = 25;

// Builds the definition column by column: odd columns hold text, even ones numbers. report() uses
// the same parity when it stores the values, so both must change together.
std::u16string definition() {
    constexpr const char16_t* numberStyle = uR"(alignment="1" format="#,##0.00")";
    std::u16string columns, objects;
    for (int i = 1; i <= columnCount; ++i) {
        // Columns are 90 units apart: column 1 starts at x 10, column 2 at 100 and column 8 at
        // 640. With a width of 85, a gap of 5 remains.
        const std::u16string number = fromUtf8(std::to_string(i)), x = fromUtf8(std::to_string(i * 90 - 80));
        const bool isText = i % 2 == 1;
        columns += withValues({isText ? u"char(20)" : u"number", number, number},
                              uR"(column=(type={} name=c{} dbname="c{}") )");
        // The values fill the five placeholders in order: two for the heading, three for the
        // column. Text columns pass an empty string for the style so that the count still fits.
        objects += withValues({number, x, number, x, isText ? u"" : numberStyle}, uR"(
            text(band=header text="Column {}" x="{}" y="1" width="85" height="16" font.face="Arial"
                font.height="-9" font.weight="700")
            column(band=detail id={} x="{}" y="1" width="85" height="16" font.face="Arial" font.height="-9"
                {}))");
        // Only number columns get a subtotal. It stands at the same x as its column, in the
        // trailer of group 1.
        if (!isText)
            objects += withValues({number, x, numberStyle}, uR"=(
                compute(band=trailer.1 expression="sum(c{} for group 1)" x="{}" y="1" width="85" height="16"
                    font.face="Arial" font.height="-9" {}))=");
    }
    // The column types go inside table(), while the headings, columns and subtotals go to the end.
    return withValues({columns, objects}, uR"=(
        release 10.5; rowvane(units=1) header(height=24) detail(height=20) footer(height=20)
        table({})
        group(level=1 by=("c1") header.height=0 trailer.height=22)
        compute(band=footer expression="'Page ' + page() + ' of ' + pageCount()" x="10" y="2" width="200"
            height="16" font.face="Arial" font.height="-9")
        {})=");
}

std::unique_ptr<RVInstance> report() {
    auto instance = compileReport(definition());
    RowSet& rows = instance->table->rows();
    for (int row = 0; row < rowCount; ++row) {
        RVRowRecord* record = rows.newRow();
        rows.primary.push_back(record);
        for (int column = 1; column <= columnCount; ++column) {
            // Integer division gives 25 consecutive rows the same text: rows 0 to 24 are "Item
            // 10000", row 25 starts "Item 10001", and the last row has "Item 11999". The group by
            // c1 changes exactly there.
            const std::u16string text = u"Item " + fromUtf8(std::to_string(10'000 + row / rowsPerGroup));
            // The remainder is taken before the sum, so it shifts a whole column by a constant:
            // for column 2 it is 108642 % 99999 = 8643, and row 1 gets 37 + 8643 = 8680.
            if (column % 2 == 1)
                rows.storeValue(*record, column, std::u16string_view(text));
            else
                rows.storeValue(*record, column, row * 37.0 + column * 54321 % 99999);
        }
    }
    // The rows were added directly instead of being retrieved, so they are arranged here, after
    // the last value is stored.
    arrangeRows(*instance);
    return instance;
}

// print() writes to this path, pages() reads the result back, and packAndWritePages() then
// overwrites it.
std::string target() {
    return (std::filesystem::temp_directory_path() / "rowvane-report-bench.pdf").string();
}

// Prints to a file by using its path as the port of the default printer. The steps are chained
// with &&, so a failed start prints nothing, and a failed print skips EndDoc.
bool print(RVInstance& instance) {
    PrinterName name = *shrGetDefaultPrinter();
    name.port = fromUtf8(target());
    auto job = CreateDCW(name);
    return job->StartDocW(u"Report") && printReport(instance, {.printer = job.get()}) && job->EndDoc();
}

// The report is built once, before the loop, so only printing is timed. The items are rows, which
// makes the rate rows per second.
void printReport(benchmark::State& state) {
    auto instance = report();
    for (auto _ : state)
        if (!print(*instance)) state.SkipWithError("the document can't be written");
    state.SetItemsProcessed(state.iterations() * rowCount);
    std::filesystem::remove(target());
}
BENCHMARK(printReport)->Unit(benchmark::kMillisecond)->UseRealTime();

// Returns the PDF operators of all pages of the report.
std::vector<std::string> pages() {
    print(*report());
    std::ostringstream content;
    content << std::ifstream(target(), std::ios::binary).rdbuf();
    const std::string document = std::move(content).str();
    // A compressed stream is found by these two markers; the digits of its length stand between
    // them.
    constexpr std::string_view start = "<</Filter/FlateDecode/Length ", data = ">>stream\n";
    std::vector<std::string> pages;
    for (std::size_t at = 0; (at = document.find(start, at)) != document.npos;) {
        // Ten characters cover the digits and a bit more, because stoul stops at the first
        // character that isn't a digit.
        const std::size_t length = std::stoul(document.substr(at + start.size(), 10));
        at = document.find(data, at) + data.size();
        std::string page(1 << 20, '\0');
        // Goes in as the capacity of the buffer, 1,048,576 bytes, and comes back as the unpacked
        // length, to which the page is then cut.
        uLongf size = page.size();
        uncompress(reinterpret_cast<Bytef*>(page.data()), &size,
                   reinterpret_cast<const Bytef*>(document.data() + at), length);
        page.resize(size);
        // BT begins a text object in PDF, so compressed streams without text are left out.
        if (page.find("BT\n") != page.npos) pages.push_back(std::move(page));
        // Skips the packed bytes, so that the search for the next marker doesn't run through
        // binary data.
        at += length;
    }
    return pages;
}

// The pages are printed and unpacked before the loop; the time covers copying, compressing and
// writing them.
void packAndWritePages(benchmark::State& state) {
    const std::vector<std::string> all = pages();
    for (auto _ : state) {
        std::ofstream file(target(), std::ios::binary);
        std::string page, packed;
        for (const std::string& operators : all) {
            page.clear();
            // Appends byte by byte, so the time includes building up the content and not just
            // packing it.
            for (char c : operators) page += c;
            // compressBound is the largest size the packed page can have. compress2 replaces size
            // with the real length, and only that many bytes are written.
            packed.resize(compressBound(page.size()));
            uLongf size = packed.size();
            compress2(reinterpret_cast<Bytef*>(packed.data()), &size,
                      reinterpret_cast<const Bytef*>(page.data()), page.size(), Z_DEFAULT_COMPRESSION);
            file.write(packed.data(), static_cast<std::streamsize>(size));
        }
    }
    state.counters["pages"] = static_cast<double>(all.size());
    std::filesystem::remove(target());
}
BENCHMARK(packAndWritePages)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

}  // namespace rowvane
