#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "rowvane/accessible.h"
#include "rowvane/control_functions.h"
#include "rowvane/engine_functions.h"
#include "tests/support/compile_control.h"

// The tables through which other modules call functions of the library by their position.

namespace {

class FunctionTables : public testing::Test {
 protected:
    void SetUp() override {
        control = compileControl(uR"(
            release 10.5; rowvane(units=1) header(height=33) detail(height=20)
            table(column=(type=char(10) name=region dbname="r")
                column=(type=decimal(2) name=amount dbname="a")
                retrieve="SELECT r, a FROM t")
            data("N",10 "S",5)
            group(level=1 by=("region") header.height=21 trailer.height=5)
            column(name=place band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10))");
    }
    void TearDown() override { rvFree(control); }

    const RVSemanticFunctions& functions = *CreateSemanticFunctions();
    const RVExternalFunctions& engine = *CreateExternalFunctions();
    RVHandle control = nullptr;
};

}  // namespace

TEST_F(FunctionTables, ReturnWhetherAFunctionWasCalled) {
    int32_t answer = 0;
    EXPECT_EQ(functions.RowCount(control, &answer), 1);
    EXPECT_EQ(answer, 2);
    EXPECT_EQ(functions.IsItemNull(control, 1, 1, RV_PRIMARY, 0, nullptr, &answer), 1);
    EXPECT_EQ(answer, 0);
    char16_t text[40];
    EXPECT_EQ(functions.DescribeObject(control, u"place", text, 40, &answer), 1);
    EXPECT_EQ(std::u16string(text), u"1\tplace\t1");
    EXPECT_EQ(functions.SetItemDecimal(control, 1, 2, u"7.5", RV_PRIMARY, &answer), 1);
    EXPECT_EQ(answer, 0);
    functions.SetItemDecimal(control, 1, 2, u"much", RV_PRIMARY, &answer);
    EXPECT_EQ(answer, RV_ERR_HANDLE);
    EXPECT_EQ(functions.SetTransFields(control, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                       u"abc", &answer),
              1);
    EXPECT_EQ(answer, 0);
    EXPECT_EQ(functions.GetDBparm(control, text, 4, &answer), 1);
    EXPECT_EQ(std::u16string(text, 4), std::u16string(u"abc", 4));
    text[3] = u'!';
    functions.GetDBparm(control, text, 3, &answer);
    EXPECT_EQ(std::u16string(text, 4), u"abc!");  // no room for the terminating zero
    answer = 9;
    functions.Scroll(control, RV_MSG_ROW_COUNT, 0, &answer);
    EXPECT_EQ(answer, 9);

    rvFree(control);
    EXPECT_EQ(functions.RowCount(control, &answer), 0);
    EXPECT_EQ(answer, RV_ERR_NO_REPORT);
    char16_t* described = nullptr;
    EXPECT_EQ(functions.Describe(control, u"rowvane.units", &described), 0);
    EXPECT_EQ(described, nullptr);
}

TEST_F(FunctionTables, ReturnLengthsHeightsAndKinds) {
    int32_t answer = 0;
    EXPECT_EQ(engine.GetItemTextLength(control, 9, 1, RV_PRIMARY, 0, &answer), RV_ERR_ROW);
    EXPECT_EQ(engine.GetItemTextLengthByWindow(control, 9, 1, RV_PRIMARY, 0, &answer), 1);
    EXPECT_EQ(answer, RV_ERR_ROW);
    engine.GetPresentationKind(control, &answer);
    EXPECT_EQ(answer, 1);
    const struct {
        const char16_t* band;
        int32_t row, height;
    } cases[] = {{u"header", 0, 33},   {u"detail", 1, 20},   {u"detail", 9, 0}, {u"HEADER.1", 0, 21},
                 {u"trailer.1", 0, 5}, {u"trailer.9", 0, 0}, {u"nosuch", 0, 0}};
    for (const auto& one : cases) {
        EXPECT_EQ(engine.GetBandHeight(control, one.band, one.row, &answer), 1);
        EXPECT_EQ(answer, one.height) << testing::PrintToString(std::u16string(one.band));
    }
    int32_t isValid = 0;
    char16_t reason[20];
    engine.VerifyFilter(control, u"amount", &isValid, reason, 20);
    EXPECT_EQ(isValid, 0);
    EXPECT_EQ(std::u16string(reason), u"Expression does not");
    char16_t list[30];
    engine.GetFunctionList(0, list, 30);
    EXPECT_EQ(std::u16string(list), u"abs( x )\tacos( x )\tasc( s )");
}

TEST_F(FunctionTables, PaintAReportInAnySize) {
    std::vector<uint32_t> pixels(300 * 200);
    const RVPixels device{pixels.data(), 300, 200, 300};
    const RVRect all{0, 0, 300, 200};
    EXPECT_EQ(engine.PaintToDC(control, &device, &all), 0);  // it has no window
    RVHandle window = rvCreateWindow(u"", u"", 0, 0, 0, 10, 10, nullptr, 0, nullptr, control);
    EXPECT_EQ(engine.PaintToDC(window, &device, &all), 1);
    const auto last = std::find_if(pixels.rbegin(), pixels.rend(),
                                   [](uint32_t pixel) { return pixel >> 24 != 0 && (pixel & 0xFF) < 0x80; });
    EXPECT_GT((pixels.rend() - last) / 300, 60);  // texts, far below the window
}

TEST_F(FunctionTables, ListTheReportsOfALibrary) {
    const std::string folder = testing::TempDir() + "rowvane_library" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    for (const char* name : {"beta.rv", "alpha.rv", "notes.txt"})
        std::ofstream(folder + "/" + name) << "release 10.5;";
    const std::u16string library(folder.begin(), folder.end());
    int32_t length = 0;
    EXPECT_EQ(engine.LibraryReportNamesLength(library.c_str(), &length), 1);
    EXPECT_EQ(length, 10);
    char16_t text[100];
    EXPECT_EQ(engine.LibraryReportNames(library.c_str(), text, 5), 1);
    EXPECT_EQ(std::u16string(text), u"alph");
    EXPECT_EQ(engine.LibraryEntryList(library.c_str(), text, 100), 1);
    EXPECT_EQ(std::u16string(text).substr(0, 6), u"alpha\t");
    std::filesystem::remove_all(folder);
    EXPECT_EQ(engine.LibraryReportNamesLength(library.c_str(), &length), 0);
}

TEST_F(FunctionTables, DistinguishListsFromNestedReports) {
    const std::string folder = testing::TempDir() + "rowvane_kinds" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "/regions.rv")
        << "release 10.5; rowvane(units=1) table(column=(type=char(9) name=r dbname=\"r\"))";
    const std::u16string library(folder.begin(), folder.end());
    const char16_t* const libraries[] = {library.c_str()};
    rvSetLibrary(control, libraries, 1);
    rvStgFree(control, rvModify(control, u"place.ddrv.name=regions place.ddrv.displaycolumn=r "
                                         u"place.ddrv.datacolumn=r"));
    const RVHandle list = rvFindChildInstance(control, u"place");
    std::filesystem::remove_all(folder);
    int32_t kind = -1;
    EXPECT_EQ(engine.GetInstanceKind(list, &kind), 1);
    EXPECT_EQ(kind, 1);
    EXPECT_EQ(rvSendMessage(list, RV_MSG_IS_DROP_DOWN, 0, 0), 1);
    EXPECT_EQ(engine.GetInstanceKind(control, &kind), 1);
    EXPECT_EQ(kind, 0);
}

TEST_F(FunctionTables, TransferReportsAndRowsAsBytes) {
    const auto rowsOf = [&](RVHandle report) {
        char16_t* text = nullptr;
        functions.Describe(report, u"rowvane.data", &text);
        const std::u16string rows = text ? text : u"";
        rvStgFree(report, text);
        return rows;
    };
    const std::u16string rows = rowsOf(control);
    void* bytes = nullptr;
    int64_t length = 0;
    int32_t count = 0, answer = 0;
    ASSERT_EQ(functions.SaveSnapshotToBlob(control, &bytes, &count, &length), 1);
    EXPECT_EQ(count, 2);
    RVHandle loaded = nullptr;
    EXPECT_EQ(functions.LoadSnapshotFromBlob(nullptr, bytes, length, nullptr, &loaded, &answer), 1);
    EXPECT_EQ(answer, 3);
    EXPECT_EQ(rowsOf(loaded), rows);

    // The loaded report replaces another window.
    const RVHandle frame =
        rvCreateWindow(u"qfrv105", u"", RV_STYLE_VISIBLE, 0, 0, 300, 200, nullptr, 0, nullptr, loaded);
    constexpr uint32_t child = 0x40000000;
    const RVHandle old = rvCreateWindow(u"qfrv105", u"", child | RV_STYLE_VISIBLE, 20, 10, 120, 80, frame, 7,
                                        nullptr, control);
    RVHandle window = nullptr;
    EXPECT_EQ(functions.LoadSnapshotFromBlobWithWindow(control, nullptr, bytes, length, 0, 0, 0, 0, nullptr,
                                                       &loaded, &window, &answer),
              1);
    EXPECT_EQ(answer, 1);
    ASSERT_TRUE(window);
    EXPECT_NE(window, old);
    EXPECT_EQ(rowsOf(window), rows);
    const auto isSeen = [](RVHandle shown) {
        return !(QF_CreateRowvaneAccessible(shown)->state(shown, 0, 0) & RV_STATE_INVISIBLE);
    };
    EXPECT_TRUE(isSeen(window));
    rvShowWindow(old, 0);
    RVHandle hidden = nullptr;
    functions.LoadSnapshotFromBlobWithWindow(control, nullptr, bytes, length, RV_STYLE_VISIBLE, 0, 0, 0,
                                             nullptr, &loaded, &hidden, &answer);
    ASSERT_TRUE(hidden);
    EXPECT_FALSE(isSeen(hidden));

    // No window is created if data stores have none.
    rvSetDataStoreHWndBehavior(0);
    RVHandle none = window;
    EXPECT_EQ(functions.LoadSnapshotFromBlobWithWindow(control, nullptr, bytes, length, RV_STYLE_SCROLL_DOWN,
                                                       0, 0, 0, nullptr, &loaded, &none, &answer),
              1);
    rvSetDataStoreHWndBehavior(1);
    EXPECT_EQ(none, nullptr);
    EXPECT_EQ(rowsOf(loaded), rows);
    rvFree(loaded);
    rvFreeBlob(control, bytes);

    ASSERT_EQ(engine.SaveAsStorage(control, &bytes, &length, &answer), 1);
    EXPECT_EQ(answer, 0);
    functions.DeleteRow(window, 1, 0, &answer);
    EXPECT_NE(rowsOf(window), rows);
    EXPECT_EQ(engine.LoadFromStorageBlock(window, bytes, length, &answer), 1);
    EXPECT_EQ(answer, 0);
    EXPECT_EQ(rowsOf(window), rows);
    EXPECT_EQ(engine.LoadFromStorageBlock(window, bytes, 5, &answer), 0);
    EXPECT_EQ(answer, RV_ERR_FAILED);
    rvFreeBlob(control, bytes);
    rvFree(frame);
}
