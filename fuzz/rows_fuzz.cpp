#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "fuzz/fuzz_input.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

// Any bytes in files and change blobs must be read as rows or refused.

namespace {

RVHandle report() {
    return compileControl(uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=long name=id dbname="id" key=yes)
            column=(type=char(20) name=nm dbname="nm" update=yes)
            column=(type=decimal(2) name=amt dbname="amt" update=yes)
            column=(type=datetime name=d dbname="d" update=yes)
            column=(type=time name=t dbname="t")
            column=(type=number name=n dbname="n") update="t")
        data(1,"a",1.5,2026-01-02 03:04:05,03:04:05,2.5,2,"b",null,null,null,null))");
}

void describe(RVHandle control, const char16_t* request) {
    rvStgFree(control, rvDescribe(control, request));
}

void applyBlob(RVHandle control, const std::uint8_t* data, std::size_t size) {
    // A copy of this size, so that the sanitizer detects reads after its end.
    const std::vector<std::uint8_t> exact(data, data + size);
    if (rvApplyChangeBlob(control, exact.data(), static_cast<std::int64_t>(size)) != 0) return;
    void* bytes = nullptr;
    std::int32_t rows = 0;
    if (rvWriteChangeBlob(control, &bytes, &rows) > 0) rvFreeBlob(control, bytes);
    describe(control, u"rowvane.data rowvane.syntax.data");
}

void import(RVHandle control, const char* ending, FuzzInput& options, const std::uint8_t* data,
            std::size_t size) {
    static const std::string start =
        std::filesystem::temp_directory_path() / ("rowvane-fuzz" + std::to_string(getpid()));
    const std::string name = start + ending;
    std::ofstream(name, std::ios::binary)
        .write(reinterpret_cast<const char*>(data), static_cast<std::streamsize>(size));
    if (options.flag()) rvStgFree(control, rvModify(control, u"rowvane.querymode=yes"));
    constexpr std::int32_t byEnding = 4;
    const std::u16string source(name.begin(), name.end());
    const auto place = [&] { return static_cast<std::int32_t>(options.below(6)); };
    const RVImportDescriptor wanted{source.c_str(), byEnding, place(), place(), place(), place(), place()};
    rvSendMessage(control, RV_MSG_IMPORT, 0, reinterpret_cast<std::intptr_t>(&wanted));
    describe(control, u"rowvane.data");
    std::filesystem::remove(name);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr std::size_t optionBytes = 7;
    if (size < optionBytes) return 0;
    FuzzInput options(data, optionBytes);
    constexpr const char* endings[] = {".csv", ".txt", ".dbf", ".xml", nullptr};
    const char* ending = options.oneOf(endings);
    RVHandle control = report();
    if (ending)
        import(control, ending, options, data + optionBytes, size - optionBytes);
    else
        applyBlob(control, data + optionBytes, size - optionBytes);
    rvFree(control);
    return 0;
}
