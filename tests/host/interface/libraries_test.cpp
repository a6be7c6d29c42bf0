#include "rowvane/libraries.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <string>

#include "rowvane/documents.h"
#include "rowvane/engine_functions.h"
#include "tests/support/compile_control.h"

// Library files as host programs use them.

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
    RVHandle report = compileControl(uR"(
        release 10.5; rowvane(units=1)
        table(column=(type=long name=id dbname="id"))
        data(7)
        text(name=t band=detail text="Hi" x="1" y="1" height="9" width="9"))");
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

    // A running report is stored with its changes, but only with the rows of its definition.
    rvStgFree(report, rvModify(report, u"t.text=\"Bye\""));
    constexpr double other = 8;
    EXPECT_EQ(rvSetItemDouble(report, 1, 1, &other), 0);
    EXPECT_EQ(rvInsertRow(report, 0), 2);
    EXPECT_EQ(rvSaveLibrary(report, name.c_str(), u"items.rvo"), 1);
    EXPECT_EQ(rvFree(report), 1);
    EXPECT_EQ(rvSaveLibrary(report, name.c_str(), u"items"), 0);
    RVHandle loaded = rvLoadLibrary(libraries, 2, u"items", nullptr);
    EXPECT_EQ(answer(loaded, u"t.text rowvane.data"), u"Bye\n7");
    rvFree(loaded);
    std::filesystem::remove(path);

    EXPECT_EQ(rvLoadMemory("QRV1050", 7), nullptr);
}

TEST(Libraries, ListNamesThatLoadTheirReports) {
    const std::u16string library =
        std::filesystem::path(testing::TempDir() + "rowvane-names-" + std::to_string(getpid()) + ".QFL")
            .u16string();
    const char16_t* libraries[] = {library.c_str()};
    RVHandle report = compileControl(u"release 10.5; table(column=(type=long name=id dbname=\"id\"))");
    for (const char16_t* entry : {u"labor", u"labor.2026.rvo", u"labor.2027.rvo"})
        EXPECT_EQ(rvSaveLibrary(report, library.c_str(), entry), 1);
    char16_t text[200];
    CreateExternalFunctions()->LibraryReportNames(library.c_str(), text, 200);
    EXPECT_EQ(std::u16string(text), u"labor.2026.rvo\tlabor.2027.rvo\tlabor");
    RVHandle loaded = rvLoadLibrary(libraries, 1, u"labor.2026.rvo", nullptr);
    EXPECT_NE(loaded, nullptr);

    const auto firstLine = [&] {
        CreateExternalFunctions()->LibraryEntryList(library.c_str(), text, 200);
        return std::u16string(text).substr(0, std::u16string(text).find(u'\t'));
    };
    EXPECT_EQ(firstLine(), u"labor.2026.rvo");
    EXPECT_EQ(rvSaveLibrary(report, library.c_str(), u"source.srv"), 1);
    EXPECT_EQ(firstLine(), u"source");
    for (RVHandle each : {report, loaded}) rvFree(each);
    std::filesystem::remove(library);
}

TEST(Libraries, KeepEachReportWithItsOwnDocuments) {
    const std::string path = testing::TempDir() + "rowvane-documents-" + std::to_string(getpid());
    const std::u16string first = std::filesystem::path(path + "-1.qfl").u16string(),
                         second = std::filesystem::path(path + "-2.qfl").u16string();
    const auto save = [](const std::u16string& library, const char16_t* entry, std::string_view document) {
        RVHandle report = compileControl(uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=long name=id dbname="id"))
            data(7)
            ole(name=doc band=detail x="1" y="1" height="9" width="9" binaryindex=1))");
        if (!document.empty())
            EXPECT_EQ(
                rvSetDocument(report, u"doc", 1, document.data(), static_cast<int32_t>(document.size())), 0);
        EXPECT_EQ(rvSaveLibrary(report, library.c_str(), entry), 1);
        rvFree(report);
    };
    const auto documentOf = [&](const char16_t* entry) {
        const char16_t* libraries[] = {first.c_str(), second.c_str()};
        RVHandle report = rvLoadLibrary(libraries, 2, entry, nullptr);
        char bytes[9] = {};
        const std::int64_t length = rvGetDocument(report, u"doc", 1, bytes, sizeof bytes);
        rvFree(report);
        return length < 0 ? std::string("none") : std::string(bytes, static_cast<std::size_t>(length));
    };
    save(first, u"r", "old");
    save(first, u"r", "");
    EXPECT_EQ(documentOf(u"r"), "") << "one that was there before";
    save(first, u"both", "");
    save(second, u"both", "other");
    EXPECT_EQ(documentOf(u"both"), "") << "that of another library";
    save(first, u"sales.2024", "A");
    save(first, u"sales.2025", "B");
    save(first, u"sales", "C");
    EXPECT_EQ(documentOf(u"sales.2024") + documentOf(u"sales.2025") + documentOf(u"sales.rvo"), "ABC");
    for (const std::u16string& library : {first, second}) std::filesystem::remove(library);
}
