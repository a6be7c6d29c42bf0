/*
 * Splits each input into eight option bytes and the contents of a file, then imports that file
 * into a freshly compiled report. The options pick the format, sometimes a range of rows and
 * columns, and sometimes a listener that alters the table while the import is running. Data and
 * syntax are described afterwards, so that whatever the import left behind is read once more.
 */
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/row_edit.h"
#include "data/retrieve/retrieve.h"
#include "fuzz/fuzz_input.h"
#include "platform/text/text.h"
#include "saveas/import.h"
#include "tests/support/compile_report.h"

// Files of any format must be imported or refused, whatever the event handler does when a value doesn't fit.

using namespace rowvane;

namespace {

using D = ImportSource;

// The columns offer several ways for a value not to fit: number, date and decimal types, a
// validation rule and a code table. The definition has no data, so rows come from the import
// alone.
std::unique_ptr<RVInstance> report() {
    auto instance = compileReport(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id" initial="7")
            column=(type=char(5) name=name dbname="name" validation="name <> 'x'")
            column=(type=date name=day dbname="day")
            column=(type=decimal(2) name=d dbname="d")
            column=(type=char(2) name=state dbname="state" values="Open~to/Closed~tc/"))
        column(band=detail id=5 edit.codetable=yes edit.validatecode=yes edit.required=yes x="0" y="0"
            height="9" width="9")
        import.xml(useTemplate="t")
        export.xml(
            template=(name="t"
                xml="<rows><row __pbband=~"detail~"><id>id</id><n a=~"day~">name</n></row></rows>")))");
    instance->noUserPrompt = true;
    return instance;
}

// Writes these bytes to a file, and returns its name.
std::u16string fileOf(const std::uint8_t* data, std::size_t size) {
    // The process id keeps fuzzers that run side by side out of each other's file. Opening it
    // truncates it, so nothing of a longer earlier input stays behind.
    static const std::string name =
        std::filesystem::temp_directory_path() / ("rowvane-fuzz" + std::to_string(getpid()) + ".rows");
    std::ofstream file(name, std::ios::binary);
    if (!file.write(reinterpret_cast<const char*>(data), static_cast<std::streamsize>(size)).flush())
        std::abort();
    return fromUtf8(name);
}

// Work 1 to 4 changes the rows or drops a column before the answer is given, 5 only answers. Both
// numbers are captured by value because the listener outlives this call.
void hearOf(RVInstance& instance, unsigned work, int answer) {
    instance.owner.eventWords[0] = instance.owner.eventWords[1] = ~std::uint32_t{0};
    instance.owner.listener = [work, answer](RVInstance& from, RVNotifyCode code) {
        if (code != RVNotifyCode::ItemError) return;
        if (work == 1) rvTableReset(from);
        if (work == 2) rvTableDeleteRow(from, 1, RVBuffer::Primary);
        if (work == 3) rvTableInsertRow(from, 1, RVBuffer::Primary);
        if (work == 4) modifyProperties(from, u"destroy column name");
        from.owner.answer(answer);
    };
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr std::size_t optionBytes = 8;
    if (size < optionBytes) return 0;
    FuzzInput options(data, optionBytes);
    constexpr std::int32_t formats[] = {D::TabSeparated, D::Csv, D::Dbase, D::Xml};
    D descriptor{.source = fileOf(data + optionBytes, size - optionBytes),
                 .flags = D::File | options.oneOf(formats)};
    if (options.flag()) {
        descriptor.startRow = options.row();
        descriptor.endRow = options.row();
        descriptor.startColumn = options.row();
        descriptor.targetColumn = options.row();
    }
    auto instance = report();
    const unsigned work = options.below(6);
    if (work != 0) hearOf(*instance, work, static_cast<int>(options.below(4)));
    const int rows = importRows(*instance, descriptor);
    // The file goes before the check below, so that an abort there leaves none behind.
    std::filesystem::remove(toUtf8(descriptor.source));
    // A listener can add or remove rows itself, so the counts need to agree only without one. A
    // negative result is not a count.
    if (work == 0 && rows >= 0 && rows != instance->table->rowCount()) std::abort();
    describeProperties(*instance, u"rowvane.data rowvane.syntax.data");
    return 0;
}
