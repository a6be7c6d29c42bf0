#include <gtest/gtest.h>
#include <sqlite3.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "rowvane/rowvane.h"
#include "rowvane/web_pages.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

// A list owns the rows, their data source and their connection. A form shares the rows.

namespace {

class SharedRows : public testing::Test {
 protected:
    void SetUp() override {
        run(R"(
            CREATE TABLE t (id INTEGER PRIMARY KEY, n INTEGER);
            WITH RECURSIVE r(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM r WHERE i < 300)
                INSERT INTO t SELECT i, i FROM r)");
        const std::u16string database = file.u16string();
        const RVLogin login{.database = database.c_str()};
        connection = rvTransactionConnect(&login, nullptr);
        list = make(u"update=\"t\"");
    }
    void TearDown() override {
        rvFree(form);
        rvFree(list);
        rvTransactionFree(connection);
        std::filesystem::remove(file);
    }

    static RVHandle make(const std::u16string& source) {
        RVHandle control = compileControl(withValues({source}, uR"(
            release 10.5; rowvane(units=1 htmlrv=yes) detail(height=20)
            table(column=(type=long key=yes update=yes name=id dbname="id")
                column=(type=long update=yes name=n dbname="n")
                retrieve="SELECT id, n FROM t ORDER BY id" {})
            htmlgen(objectname="p")
            column(id=1 band=detail x="0" y="0" width="50" height="16" tabsequence=10)
            column(id=2 band=detail x="60" y="0" width="50" height="16" tabsequence=20))"));
        return rvCreateWindow(nullptr, u"", RV_STYLE_VISIBLE, 0, 0, 200, 120, nullptr, 0, nullptr, control);
    }
    // Retrieves the rows of the list and shares them with the form.
    void show(const std::u16string& formSource = u"update=\"t\"") {
        rvSetTrans(list, connection);
        ASSERT_GT(rvRetrieve(list, nullptr, 0), 0);
        form = make(formSource);
        ASSERT_EQ(rvShareData(list, form), 0);
    }

    // Returns what another program reads from the database, or "busy" if it can't write there.
    std::string run(const std::string& statement) const {
        sqlite3* database = nullptr;
        sqlite3_open(file.c_str(), &database);
        std::string answer;
        const auto take = [](void* to, int, char** values, char**) {
            *static_cast<std::string*>(to) += values[0] ? values[0] : "null";
            return 0;
        };
        const int code = sqlite3_exec(database, statement.c_str(), take, &answer, nullptr);
        sqlite3_close(database);
        return code == SQLITE_BUSY ? "busy" : answer;
    }
    static int32_t setNumber(RVHandle control, int32_t row, double value) {
        return rvSetItemDouble(control, row, 2, &value);
    }

    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("rowvane-shared-" + std::to_string(getpid()) + ".db");
    RVTransactionHandle connection = nullptr;
    RVHandle list = nullptr, form = nullptr;
};

}  // namespace

TEST_F(SharedRows, AreCommittedByButtonsOfBothControls) {
    show();
    rvStgFree(list, rvModify(list, u"id.tabsequence=0 n.tabsequence=0"));  // the list can't be edited
    for (RVHandle control : {form, list}) {
        setNumber(form, 1, 71);
        EXPECT_EQ(rvRunAction(control, RV_ACTION_UPDATE), 1);
        EXPECT_EQ(run("UPDATE t SET n = n + 1 WHERE id = 1; SELECT n FROM t WHERE id = 1"), "72");
        rvRetrieve(list, nullptr, 0);
    }
}

TEST_F(SharedRows, CanBeRetrievedAndSavedOnWebPagesOfTheForm) {
    show();
    setNumber(form, 1, 71);
    EXPECT_EQ(rvSetHTMLAction(form, u"PageFirst", u""), 0);
    EXPECT_EQ(rvSetHTMLAction(form, u"Update", u""), 1);
    EXPECT_EQ(run("SELECT n FROM t WHERE id = 1"), "71");
    EXPECT_EQ(rvSetHTMLAction(form, u"Retrieve", u""), 300);
    EXPECT_EQ(rvRowCount(list), 300);
}

// While another program reads the file, no changes can be committed.
TEST_F(SharedRows, CannotBeSavedDuringAReadButBlockNoOtherProgram) {
    show();
    sqlite3* reader = nullptr;
    sqlite3_stmt* reading = nullptr;
    sqlite3_open(file.c_str(), &reader);
    sqlite3_prepare_v2(reader, "SELECT n FROM t", -1, &reading, nullptr);
    for (const bool isPage : {false, true}) {
        SCOPED_TRACE(isPage ? "page" : "button");
        const auto update = [&] {
            return isPage ? rvSetHTMLAction(form, u"Update", u"")
                          : static_cast<int32_t>(rvRunAction(form, RV_ACTION_UPDATE));
        };
        setNumber(form, 1, isPage ? 72 : 71);
        ASSERT_EQ(sqlite3_step(reading), SQLITE_ROW);
        EXPECT_EQ(update(), -1);
        EXPECT_EQ(std::u16string(rvGetMessageText(form)).find(u"database is locked"), 0u);
        sqlite3_reset(reading);
        EXPECT_EQ(run("UPDATE t SET n = 2 WHERE id = 2"), "");
        EXPECT_EQ(update(), 1);
        EXPECT_EQ(run("SELECT n FROM t WHERE id = 1"), isPage ? "72" : "71");
    }
    sqlite3_finalize(reading);
    sqlite3_close(reader);
}

TEST_F(SharedRows, ProvideAConnectionForTheListsOfTheForm) {
    show();
    const std::filesystem::path folder = file.string() + ".reports";
    std::filesystem::create_directory(folder);
    std::ofstream(folder / "numbers.rv") << R"(
        release 10.5;
        table(column=(type=long name=n dbname="n") retrieve="SELECT n FROM t"))";
    const std::u16string library = folder.u16string();
    const char16_t* libraries[] = {library.c_str()};
    rvSetLibrary(form, libraries, 1);
    rvStgFree(form, rvModify(form, uR"(
        create column(name=choice band=detail id=2 x="120" y="0" width="50" height="16" ddrv.name=numbers
            ddrv.displaycolumn=n ddrv.datacolumn=n ddrv.autoretrieve=yes))"));
    EXPECT_EQ(rvRowCount(rvFindChildInstance(form, u"choice")), 300);
    std::filesystem::remove_all(folder);
}

TEST_F(SharedRows, AreSavedCompletelyOrTheOldFileRemains) {
    rvFree(list);
    list = make(u"retrieve.asneeded=yes");
    show();
    EXPECT_LT(rvRowCount(form), 300);
    const std::u16string saved = file.u16string() + u".csv";
    EXPECT_EQ(rvSaveAs(form, RV_SAVE_CSV, saved.c_str(), -1), 300);
    const auto size = std::filesystem::file_size(saved);

    // Row 250 can't be read.
    run(R"(
        ALTER TABLE t RENAME TO r;
        CREATE VIEW t AS SELECT id, CASE id WHEN 250 THEN abs(-9223372036854775807 - 1) ELSE n END AS n
            FROM r)");
    ASSERT_GT(rvRetrieve(list, nullptr, 0), 0);
    for (int32_t code : {RV_SAVE_CSV, RV_SAVE_PDF, RV_SAVE_SNAPSHOT})
        EXPECT_EQ(rvSaveAs(list, code, saved.c_str(), -1), -1);
    EXPECT_EQ(std::filesystem::file_size(saved), size);
    std::filesystem::remove(saved);
}

TEST_F(SharedRows, AreDeletedByTheRulesOfTheirSource) {
    show(u"");
    EXPECT_EQ(rvSetHTMLAction(form, u"DeleteRow", u""), 1);
    EXPECT_EQ(rvDeletedCount(form), 1);
    EXPECT_EQ(rvRunAction(form, RV_ACTION_UPDATE), 1);
    EXPECT_EQ(run("SELECT count(*) FROM t"), "299");
}

TEST_F(SharedRows, AreRetrievedCompletelyWhenTheFormNeedsThem) {
    rvModify(list, u"rowvane.retrieve.asneeded=yes");
    show();
    const int32_t first = rvRowCount(form);
    ASSERT_LT(first, 20);
    EXPECT_GT(rvSendMessage(form, RV_MSG_GO_TO_ROW, 0, first + 1), 1);
    EXPECT_GT(rvRowCount(form), first);
    EXPECT_LT(rvRowCount(form), 40);
    const std::u16string saved = file.u16string() + u".pdf";
    EXPECT_EQ(rvSaveAs(form, RV_SAVE_PDF, saved.c_str(), RV_UTF8), 300);
    std::filesystem::remove(saved);
    for (const char16_t* page : {u"rowvane.data.html", u"rowvane.data.xhtml"}) {
        ASSERT_GT(rvRetrieve(list, nullptr, 0), 0);
        EXPECT_LT(rvRowCount(form), 20);
        rvStgFree(form, rvDescribe(form, page));
        EXPECT_EQ(rvRowCount(form), 300);
    }
    rvRetrieve(list, nullptr, 0);
    char16_t* pages = rvDescribe(form, u"evaluate('pagecount()',1)");
    EXPECT_EQ(rvRowCount(form), 300);
    char16_t* pagesOfAll = rvDescribe(form, u"evaluate('pagecount()',1)");
    EXPECT_EQ(std::u16string(pages), pagesOfAll);
    for (char16_t* text : {pages, pagesOfAll}) rvStgFree(form, text);
    rvRetrieve(list, nullptr, 0);
    EXPECT_EQ(rvSetHTMLAction(form, u"PageLast", u""), 0);
    EXPECT_EQ(rvRowCount(form), 300);
    rvRetrieve(list, nullptr, 0);
    rvStgFree(form, rvMetaFile(form, 0, 0, 0));
    EXPECT_EQ(rvRowCount(form), 300);
}

TEST_F(SharedRows, AreRetrievedCompletelyForAPreview) {
    rvModify(list, u"rowvane.retrieve.asneeded=yes");
    show();
    rvModify(list, u"rowvane.print.preview=yes");
    EXPECT_EQ(rvDeleteRow(list, 1), 1);
    EXPECT_EQ(rvRowCount(form), 299);
}

// Rows that are retrieved later are sorted into the existing ones.
TEST_F(SharedRows, KeepPendingEditsWhileMoreRowsAreRetrieved) {
    rvModify(list, u"rowvane.retrieve.asneeded=yes");
    show();
    rvSetSort(list, u"id D");
    rvSort(list);
    const int32_t first = rvRowCount(list);
    for (RVHandle control : {list, form}) {
        rvSetCurrentRowCol(control, control == list ? 3 : 2, 2);
        rvSetCurrentText(control, control == list ? u"71" : u"72");
    }
    rvSendMessage(form, RV_MSG_GO_TO_ROW, 0, 300);
    ASSERT_EQ(rvRowCount(list), 300);
    EXPECT_EQ(rvUpdate(list, 0, 0), 0);
    rvTransactionCommit(connection, nullptr);
    EXPECT_EQ(run("SELECT id || '=' || n FROM t WHERE id <> n"),
              std::to_string(first - 2) + "=71" + std::to_string(first - 1) + "=72");
}

TEST_F(SharedRows, CanBeChangedWhileTheListIsInQueryMode) {
    show();
    rvModify(list, u"rowvane.querymode=yes");
    const int32_t criteria = rvRowCount(list);
    EXPECT_EQ(rvDeleteRow(form, 1), 1);
    EXPECT_EQ(rvInsertRow(form, 1), 1);
    EXPECT_EQ(rvInsertRow(form, 1), 1);
    EXPECT_EQ(rvRowCount(form), 301);
    EXPECT_EQ(rvRowCount(list), criteria);
    EXPECT_EQ(rvDeleteRow(list, 1), 1) << "a row of criteria";
    EXPECT_EQ(rvRowCount(list), criteria - 1);
    EXPECT_EQ(rvRowCount(form), 301);
}

TEST_F(SharedRows, BringTheirArguments) {
    const std::u16string source = u"arguments=((\"least\", number))";
    rvFree(list);
    list = make(source);
    rvSetTrans(list, connection);
    form = make(source);
    for (const char16_t* least : {u"7", u"8"}) {
        const double value = *least - u'0';
        const RVRetrieveArgument argument{RV_NUMBER, -1, &value};
        const RVRetrieveArgs arguments{1, &argument};
        ASSERT_GT(rvRetrieve(list, &arguments, 0), 0);
        ASSERT_EQ(rvShareData(list, form), 0);
        char16_t* known = rvDescribe(form, u"evaluate('least', 1)");
        EXPECT_EQ(std::u16string(known), least);
        rvStgFree(form, known);
    }
}

// The event handler is notified of each row that is retrieved. It reads totals and changes the row.
TEST_F(SharedRows, CanBeTotaledDuringTheRetrieve) {
    run("DELETE FROM t WHERE id > 9");
    rvFree(list);
    struct RecordedTotals {
        RVHandle form = nullptr;
        std::string totals;
    } recorded;
    const auto definition = [](std::u16string key) {
        return withValues({key}, uR"(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type=long name=id dbname="id")
                column=(type=long name=n dbname="n")
                retrieve="SELECT id, n FROM t ORDER BY id")
            group(level=1 header.height=0 trailer.height=0 by=("{}")))");
    };
    list = compileControl(&recorded, definition(u"int(id / 4)"));
    recorded.form = form = compileControl(definition(u"int(id / 3)"));
    ASSERT_EQ(rvShareData(list, form), 0);
    rvSetTrans(list, connection);
    DS_SetNotifyFunc(list, [](RVHandle control, uint32_t, uintptr_t wParam, intptr_t, void* host) {
        if (wParam >> 16 != RV_EVENT_ROW_RETRIEVED) return 0;
        auto& [other, totals] = *static_cast<RecordedTotals*>(host);
        const int32_t row = rvRowCount(control);
        const auto add = [&totals = totals](RVHandle asked, const char16_t* what, int32_t at) {
            const std::u16string request = std::u16string(u"evaluate('sum(n for ") + what + u")'," +
                                           static_cast<char16_t>(u'0' + at) + u")";
            char16_t* answer = rvDescribe(asked, request.c_str());
            for (const char16_t* sign = answer; sign && *sign; ++sign) totals += static_cast<char>(*sign);
            rvStgFree(asked, answer);
            totals += ' ';
        };
        setNumber(control, row, 10);
        add(control, u"all", row);
        add(control, u"group 1", row);
        setNumber(control, row, 1);
        add(control, u"group 1", row);
        add(other, u"group 1", row);
        return 0;
    });
    EXPECT_EQ(rvRetrieve(list, nullptr, 1), 9);
    EXPECT_EQ(recorded.totals,
              "10 10 1 1 11 11 2 2 12 12 3 1 13 10 1 2 14 11 2 3 15 12 3 1 16 13 4 2 17 10 1 3 18 11 2 1 ");
}
