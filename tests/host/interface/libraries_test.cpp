#include "rowvane/libraries.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <string>

#include "rowvane/engine_functions.h"

// Library files as programs use them.

namespace {

std::u16string answer(RVHandle control, const char16_t* request) {
    char16_t* text = rvDescribe(control, request);
    std::u16string copy = text ? text : u"";
    rvStgFree(control, text);
    return copy;
}

}  // namespace

TEST(Libraries, KeepReportsUnderTheirNames) {
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("rowvane-library-" + std::to_string(getpid()) + ".qfl");
    const std::u16string name = path.u16string();
    const char16_t* libraries[] = {u"/nowhere.qfl", name.c_str()};
    RVHandle report = rvCompile(
        u"release 10.5; rowvane(units=1) table(column=(type=long name=id dbname=\"id\")) data(7) "
        u"text(name=t band=detail text=\"Hi\" x=\"1\" y=\"1\" height=\"9\" width=\"9\")",
        nullptr, nullptr, nullptr);
    EXPECT_EQ(rvSaveLibrary(report, u"/nowhere/there.qfl", u"items"), 0);
    EXPECT_EQ(rvSaveLibrary(report, name.c_str(), u"items"), 1);
    char16_t names[20] = {};
    CreateExternalFunctions()->LibraryReportNames(name.c_str(), names, 20);
    EXPECT_EQ(std::u16string(names), u"items");

    for (const char16_t* entry : {u"items", u"ITEMS.rvo"}) {
        RVHandle loaded = rvLoadLibrary(libraries, 2, entry, nullptr);
        ASSERT_NE(loaded, nullptr);
        EXPECT_EQ(answer(loaded, u"t.text rowvane.data"), u"Hi\n7");
        EXPECT_EQ(rvFree(loaded), 1);
    }
    EXPECT_EQ(rvLoadLibrary(libraries, 2, u"other", nullptr), nullptr);
    EXPECT_EQ(rvLoadLibrary(libraries, 1, u"items", nullptr), nullptr);

    // A report that runs is kept as it is now, without the rows that it took over.
    rvStgFree(report, rvModify(report, u"t.text=\"Bye\""));
    EXPECT_EQ(rvSaveLibrary(report, name.c_str(), u"items.rvo"), 1);
    EXPECT_EQ(rvFree(report), 1);
    EXPECT_EQ(rvSaveLibrary(report, name.c_str(), u"items"), 0);
    RVHandle loaded = rvLoadLibrary(libraries, 2, u"items", nullptr);
    EXPECT_EQ(answer(loaded, u"t.text rowvane.data"), u"Bye");
    rvFree(loaded);
    std::filesystem::remove(path);

    EXPECT_EQ(rvLoadMemory("QRV1050", 7), nullptr);
}
