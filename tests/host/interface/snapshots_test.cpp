#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "rowvane/documents.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

// Reports with their rows, as host programs save and load them.

namespace {

class Snapshots : public testing::Test {
 protected:
    Snapshots() { std::filesystem::create_directories(folder); }
    ~Snapshots() override { std::filesystem::remove_all(folder); }

    std::u16string path(const char* name) const { return (folder / name).u16string(); }
    static RVHandle compile(const std::u16string& rows) {
        return compileControl(withValues({rows}, uR"(
            release 9; rowvane(units=1) detail(height=20)
            table(column=(type=char(10) name=dept dbname="emp.dept")
                column=(type=number name=amt dbname="emp.amt"))
            {})"));
    }
    static std::u16string rowsOf(RVHandle control) {
        char16_t* text = rvDescribe(control, u"rowvane.data");
        const std::u16string rows = text ? text : u"";
        rvStgFree(control, text);
        return rows;
    }
    static std::intptr_t save(RVHandle control, const std::u16string& file) {
        const RVSaveAsRequest request{file.c_str(), RV_SAVE_SNAPSHOT, RV_UTF8};
        return rvSendMessage(control, RV_MSG_SAVE_AS, 0, reinterpret_cast<std::intptr_t>(&request));
    }

    std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowvane-snapshots-" + std::to_string(getpid()));
    const std::u16string file = path("emp.hlx");
};

}  // namespace

TEST_F(Snapshots, CreateAControlThatCanBeFilledLater) {
    RVHandle control = compile(u"data(\"A\",2.5,null,3)");
    EXPECT_EQ(save(control, path("nowhere/emp.hlx")), -1);
    ASSERT_EQ(save(control, file), 2);
    EXPECT_EQ(rvGetHlxDataVersion(file.c_str()), 105);
    EXPECT_EQ(rvGetHlxDataVersion(path("none").c_str()), -1);

    RVHandle loaded = rvLoadFile(file.c_str(), nullptr);
    ASSERT_TRUE(loaded);
    RVHandle window =
        rvCreateWindow(u"qfrv105", u"", 0x80000000, 0, 0, 100, 100, nullptr, 0, nullptr, loaded);
    ASSERT_TRUE(window);
    EXPECT_EQ(rowsOf(window), u"");
    EXPECT_EQ(rvLoadData(file.c_str(), window), 0);
    EXPECT_EQ(rowsOf(window), rowsOf(control));
    EXPECT_EQ(rvLoadData(file.c_str(), nullptr), -5);
    EXPECT_EQ(rvLoadData(u"", window), -5);
    EXPECT_EQ(rvLoadRV(window, u"none"), nullptr);
    RVHandle other = compileControl(u"release 9; table(column=(type=long name=a dbname=\"a\"))");
    EXPECT_EQ(rvLoadData(file.c_str(), other), -8);
    for (RVHandle each : {control, window, other}) rvFree(each);
}

TEST_F(Snapshots, StoreDefinitionAndRowsSeparately) {
    RVHandle control = compile(u"data(\"A\",2.5)"), empty = compile(u"");
    const std::u16string target = path("target.hlx");
    const char16_t* definition = uR"(
        release 9;
        table(column=(type=char(10) name=dept dbname="d") column=(type=number name=amt dbname="a")))";
    EXPECT_EQ(rvSaveFile(u"", definition, nullptr, nullptr, nullptr), -5);
    EXPECT_EQ(rvSaveFile(path("nowhere/a").c_str(), definition, nullptr, nullptr, nullptr), -1);
    EXPECT_EQ(rvSaveData(file.c_str(), control), -8);
    for (const std::u16string& name : {file, target})
        ASSERT_EQ(rvSaveFile(name.c_str(), definition, nullptr, nullptr, nullptr), 1);
    EXPECT_EQ(rvLoadData(file.c_str(), empty), 0) << "there are none yet";
    EXPECT_EQ(rvSaveData(file.c_str(), control), 0);
    EXPECT_EQ(rvSaveObjects(file.c_str(), control), 0);
    EXPECT_EQ(rvSaveDataCopy(target.c_str(), file.c_str()), 0);
    EXPECT_EQ(rvLoadData(target.c_str(), empty), 0);
    EXPECT_EQ(rowsOf(empty), u"A\t2.5");
    EXPECT_EQ(rvSaveDataCopy(target.c_str(), path("none").c_str()), -8);
    EXPECT_EQ(rvLoadData(target.c_str(), empty), 0);
    EXPECT_EQ(rowsOf(empty), u"A\t2.5") << "a failed copy takes nothing away";
    EXPECT_EQ(rvSaveData(target.c_str(), nullptr), 0);
    EXPECT_EQ(rvLoadData(target.c_str(), empty), 0);
    EXPECT_EQ(rowsOf(empty), u"");
    for (RVHandle each : {control, empty}) rvFree(each);
}

TEST_F(Snapshots, ReportWhyTheyCannotBeRead) {
    RVHandle control = compile(u"data(\"A\",2.5)");
    ASSERT_EQ(save(control, file), 1);
    std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
    EXPECT_EQ(rvLoadData(file.c_str(), control), -8);
    EXPECT_NE(std::u16string(rvGetMessageText(control)).find(u"damaged"), std::u16string::npos);
    EXPECT_EQ(rowsOf(control), u"A\t2.5");
    EXPECT_EQ(rvLoadData(path("none").c_str(), control), 0) << "it is loaded if there is one";
    EXPECT_EQ(rowsOf(control), u"A\t2.5");
    rvFree(control);
}

// Saving into an existing snapshot removes all of its rows, including deleted and hidden rows and original
// keys.
TEST_F(Snapshots, ContainOnlyTheRowsThatWereSavedLast) {
    RVHandle old = compile(uR"(data("A",1,"B",2,"C",3,"D",4))");
    RVHandle now = compile(uR"(data("X",1,"Y",2))"), loaded = compile(u"");
    EXPECT_EQ(rvSetItemString(old, 1, 1, u"Z"), 0);
    EXPECT_EQ(rvDeleteRow(old, 2), 1);
    EXPECT_EQ(rvSetFilter(old, u"amt < 4"), 0);
    EXPECT_EQ(rvFilter(old), 1);
    const std::u16string copied = path("copied.hlx");
    ASSERT_EQ(save(now, copied), 2);
    const struct {
        std::function<int32_t()> write;
        std::u16string rows;
    } cases[] = {{[&] { return rvSaveData(file.c_str(), now); }, u"X\t1\r\nY\t2"},
                 {[&] { return rvSaveDataCopy(file.c_str(), copied.c_str()); }, u"X\t1\r\nY\t2"},
                 {[&] { return rvSaveData(file.c_str(), nullptr); }, u""}};
    for (const auto& [write, rows] : cases) {
        ASSERT_EQ(save(old, file), 2);
        EXPECT_EQ(write(), 0);
        EXPECT_EQ(rvLoadData(file.c_str(), loaded), 0);
        EXPECT_EQ(rowsOf(loaded), rows);
        EXPECT_EQ(rvDeletedCount(loaded) + rvFilteredCount(loaded), 0);
        char16_t* before = rvDescribe(loaded, u"evaluate('dept.original', 1)");
        EXPECT_EQ(std::u16string(before), rows.substr(0, 1));
        rvStgFree(loaded, before);
    }
    for (RVHandle each : {old, now, loaded}) rvFree(each);
}

TEST_F(Snapshots, ContainNestedReports) {
    std::ofstream(folder / "inner.rv") << R"(
        release 9; rowvane(units=1) header(height=33)
        table(column=(type=long name=a dbname="a"))
        data(7))";
    const char16_t* definition = uR"(
        release 9; rowvane(units=1) detail(height=20)
        table(column=(type=long name=a dbname="a"))
        data(1)
        report(band=detail name=r dataobject="inner" x="0" y="0" width="9" height="9")
        ole(band=header name=o x="0" y="0" width="9" height="9"))";
    RVHandle control = compileControl(definition);
    const std::u16string library = folder.u16string();
    const char16_t* libraries = library.c_str();
    rvSetLibrary(control, &libraries, 1);
    ASSERT_EQ(save(control, file), 1);
    EXPECT_EQ(rvSaveOle(file.c_str(), control), 0);
    std::filesystem::remove(folder / "inner.rv");

    RVHandle loaded = rvLoadFile(file.c_str(), nullptr), other = compileControl(definition);
    EXPECT_EQ(rvLoadRV(other, u"inner"), nullptr);
    rvInfoSetHLXFileName(other, file.c_str(), nullptr);
    for (RVHandle holder : {loaded, other}) {
        rvLoadDataOle(file.c_str(), holder);
        RVHandle inner = rvLoadRV(holder, u"inner");
        char16_t* height = rvDescribe(inner, u"rowvane.header.height");
        EXPECT_EQ(std::u16string(height), u"33");
        rvStgFree(inner, height);
        rvFree(inner);
    }
    for (RVHandle each : {control, loaded, other}) rvFree(each);
}

TEST_F(Snapshots, ContainNoDocumentsOfPreviousReports) {
    const auto compiled = [] {
        return compileControl(uR"(
            release 10.5; rowvane(units=1)
            table(column=(type=long name=id dbname="id"))
            data(7)
            ole(name=doc band=detail x="1" y="1" height="9" width="9" binaryindex=1))");
    };
    RVHandle with = compiled(), without = compiled();
    EXPECT_EQ(rvSetDocument(with, u"doc", 1, "old", 3), 0);
    ASSERT_EQ(save(with, file), 1);
    for (const auto& [control, length] : {std::pair(with, 3), std::pair(without, 0)}) {
        EXPECT_EQ(rvSaveOle(file.c_str(), control), 0);
        RVHandle loaded = rvLoadFile(file.c_str(), nullptr);
        rvLoadDataOle(file.c_str(), loaded);
        char bytes[9] = {};
        EXPECT_EQ(rvGetDocument(loaded, u"doc", 1, bytes, sizeof bytes), length);
        rvFree(loaded);
    }
    for (RVHandle each : {with, without}) rvFree(each);
}

// Rows are sorted and filtered when they are loaded with a definition, but not when a control gets a window.
TEST_F(Snapshots, KeepTheOrderOfTheRowsWhenAWindowOpens) {
    const char16_t* definition = uR"(
        release 9; rowvane(units=1) detail(height=20)
        table(column=(type=long name=a dbname="a") sort="a A" filter="a < 5")
        data(3,1,7,2))";
    RVHandle control = compileControl(definition), copy = nullptr;
    constexpr double largest = 9;
    EXPECT_EQ(rvSetItemDouble(control, 1, 1, &largest), 0);
    void* bytes = nullptr;
    const std::int64_t length = rvSnapshotSaveToBlob(control, &bytes, nullptr);
    EXPECT_EQ(rvSnapshotLoadFromBlob(nullptr, bytes, length, nullptr, &copy), 3);
    rvFreeBlob(control, bytes);
    ASSERT_EQ(save(control, file), 3);
    RVHandle loaded = rvLoadFile(file.c_str(), nullptr);
    EXPECT_EQ(rvLoadData(file.c_str(), loaded), 0);
    const auto open = [](RVHandle each) {
        return rvCreateWindow(u"qfrv105", u"", 0x80000000, 0, 0, 100, 100, nullptr, 0, nullptr, each);
    };
    for (RVHandle each : {control, copy, loaded}) {
        RVHandle window = open(each);
        EXPECT_EQ(rowsOf(window), u"9\r\n2\r\n3");
        rvFree(window);
    }
    // The rows of a new control follow changes of the definition until they are modified.
    control = compileControl(definition);
    rvStgFree(control, rvModify(control, u"rowvane.table.filter=\"a > 2\""));
    RVHandle window = open(control);
    EXPECT_EQ(rowsOf(window), u"3\r\n7");
    rvFree(window);
}

TEST_F(Snapshots, CanBeTransferredAsBytes) {
    RVHandle server = compile(u"data(\"A\",2.5)"), client = nullptr, next = nullptr;
    void* bytes = nullptr;
    std::int32_t rows = 0;
    const std::int64_t length = rvSnapshotSaveToBlob(server, &bytes, &rows);
    ASSERT_GT(length, 0);
    EXPECT_EQ(rows, 1);
    EXPECT_EQ(rvSnapshotLoadFromBlob(nullptr, bytes, length - 1, nullptr, &client), -1);
    EXPECT_EQ(client, nullptr);
    EXPECT_EQ(rvSnapshotLoadFromBlob(nullptr, bytes, length, nullptr, &client), 3);
    EXPECT_EQ(rvSnapshotLoadFromBlob(client, bytes, length, nullptr, &next), 1);
    EXPECT_EQ(rvFreeBlob(server, bytes), 0);
    EXPECT_EQ(rowsOf(client), u"A\t2.5");

    ASSERT_EQ(rvSetItemString(client, 1, 1, u"B"), 0);
    const std::int64_t changes = rvWriteChangeBlob(client, &bytes, nullptr);
    EXPECT_EQ(rvApplyChangeBlob(server, bytes, changes), 0);
    rvFreeBlob(client, bytes);
    EXPECT_EQ(rowsOf(server), u"B\t2.5");
    for (RVHandle each : {server, client, next}) rvFree(each);
}
