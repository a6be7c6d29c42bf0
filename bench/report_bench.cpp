// A tabular report with page headers and subtotals on its way into a PDF. Its limit are the cells alone, as
// printCellsWithCairoAlone draws them.

#include <benchmark/benchmark.h>

#include <filesystem>
#include <string>

#include "core/compile.h"
#include "core/table_block.h"
#include "data/arrange.h"
#include "paint/print_job.h"
#include "platform/print/printer.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int rowCount = 50'000, columnCount = 8, rowsPerGroup = 25;

std::u16string definition() {
    std::u16string table = u"table(", objects;
    for (int i = 1; i <= columnCount; ++i) {
        const std::u16string number = fromUtf8(std::to_string(i)), x = fromUtf8(std::to_string(i * 90 - 80));
        const bool isText = i % 2 == 1;
        const std::u16string place =
            u" x=\"" + x + u"\" y=\"1\" width=\"85\" height=\"16\" font.face=\"Arial\" font.height=\"-9\"";
        table += u"column=(type=" + std::u16string(isText ? u"char(20)" : u"number") + u" name=c" + number +
                 u" dbname=\"c" + number + u"\") ";
        objects += u"text(band=header text=\"Column " + number + u"\"" + place + u" font.weight=\"700\") ";
        objects += u"column(band=detail id=" + number + place +
                   (isText ? u") " : u" alignment=\"1\" format=\"#,##0.00\") ");
        if (!isText)
            objects += u"compute(band=trailer.1 expression=\"sum(c" + number + u" for group 1)\"" + place +
                       u" alignment=\"1\" format=\"#,##0.00\") ";
    }
    return u"release 10.5; rowvane(units=1) header(height=24) detail(height=20) footer(height=20) " + table +
           u") group(level=1 by=(\"c1\") header.height=0 trailer.height=22) "
           u"compute(band=footer expression=\"'Page ' + page() + ' of ' + pageCount()\" x=\"10\" y=\"2\" "
           u"width=\"200\" height=\"16\" font.face=\"Arial\" font.height=\"-9\") " +
           objects;
}

std::unique_ptr<RVInstance> report() {
    auto instance = rvCompile(definition());
    RowSet& rows = instance->table->rows();
    for (int row = 0; row < rowCount; ++row) {
        RVRowRecord* record = rows.newRow();
        rows.primary.push_back(record);
        for (int column = 1; column <= columnCount; ++column) {
            const std::u16string text = u"Item " + fromUtf8(std::to_string(10'000 + row / rowsPerGroup));
            if (column % 2 == 1)
                rows.storeValue(*record, column, std::u16string_view(text));
            else
                rows.storeValue(*record, column, row * 37.0 + column * 54321 % 99999);
        }
    }
    arrangeRows(*instance);
    return instance;
}

void printReport(benchmark::State& state) {
    auto instance = report();
    const std::string target = (std::filesystem::temp_directory_path() / "rowvane-report-bench.pdf").string();
    for (auto _ : state) {
        PrinterName name = *shrGetDefaultPrinter();
        name.port = fromUtf8(target);
        auto job = CreateDCW(name);
        const bool good = job->StartDocW(u"Report") && rvPrint(*instance, {.printer = job.get()});
        if (!good || !job->EndDoc()) state.SkipWithError("the document can't be written");
    }
    state.SetItemsProcessed(state.iterations() * rowCount);
    std::filesystem::remove(target);
}
BENCHMARK(printReport)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace rowvane
