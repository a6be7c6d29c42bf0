/*
 * Checks that jobs which make files or pages from a report fail as a whole while nested rows or
 * names for codes can't be read, and succeed afterwards. The tests compile controls from text
 * definitions and retrieve from SQLite databases in a temporary folder. A second, plain SQLite
 * connection then locks the database, drops tables or makes a query fail. The bills are usually
 * retrieved before that, so that a later failure concerns only nested rows or names. A missing
 * table or definition doesn't stop a job, whereas a locked, failing or unreadable one does.
 * Windows are more tolerant: they show their rows anyway and get the rest later.
 */
#include <gmock/gmock.h>
#include <sqlite3.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

#include "rowvane/desktop.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

// Bills with nested rows and with names for codes. Whatever happens to the database, an output file is either
// complete, or the old one remains.

namespace {

// The other fragments are appended to this text, so it must stay a valid definition on its own.
// The order by id makes row n the bill with id n, on which the expected row numbers and strings
// such as "123" rely.
constexpr char16_t bills[] = uR"(
    release 10.5; rowvane(units=1) detail(height=40)
    table(column=(type=long name=id dbname="id")
        column=(type=long name=town dbname="town")
        retrieve="SELECT id, town FROM bill ORDER BY id")
    column(band=detail id=1 x="0" y="0" width="50" height="18"))";
// The id of each bill becomes the argument :bill of the query in lines.rv, so every bill has a
// nested report with its own lines.
constexpr char16_t withLines[] = uR"(
    report(band=detail name=lines x="0" y="20" width="200" height="20" dataobject="lines"
        nest_arguments=(("id"))))";
// The column holds a code from `bill`, but displays the name that towns.rv finds for it: 7 appears
// as Bergen. In filters and sorts, lookupdisplay(town) reads the same names.
constexpr char16_t withTowns[] = uR"(
    column(band=detail id=2 x="60" y="0" width="90" height="18" ddrv.name="towns" ddrv.displaycolumn="name"
        ddrv.datacolumn="id" ddrv.autoretrieve=yes))";

// Gives each test its own database and two connections to it. Tests cause faults through `other`,
// and the control reads through `connection`, so a lock held by the first blocks the second.
class ReportJobs : public testing::Test {
 protected:
    void SetUp() override {
        std::filesystem::create_directory(folder);
        ASSERT_EQ(sqlite3_open((folder / "t.db").c_str(), &other), SQLITE_OK);
        // Bills 1 and 2 belong to Bergen and bill 3 to Porto. Each bill has one line. "Plums" and
        // "Porto" therefore come from the last bill, and finding them shows that the output
        // reaches the end.
        run("CREATE TABLE bill (id, town); INSERT INTO bill VALUES (1, 7), (2, 7), (3, 8)");
        run("CREATE TABLE line (bill, what)");
        run("INSERT INTO line VALUES (1, 'Apples'), (2, 'Pears'), (3, 'Plums')");
        run("CREATE TABLE town (id, name); INSERT INTO town VALUES (7, 'Bergen'), (8, 'Porto')");
        std::ofstream(folder / "lines.rv") << R"(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type=char(20) name=what dbname="what")
                retrieve="SELECT what FROM line WHERE bill = :bill" arguments=(("bill", number)))
            column(band=detail id=1 x="0" y="0" width="90" height="18"))";
        std::ofstream(folder / "towns.rv") << R"(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type=long name=id dbname="id")
                column=(type=char(20) name=name dbname="name")
                retrieve="SELECT id, name FROM town"))";
        const std::u16string file = (folder / "t.db").u16string();
        // The login only points to the text in `file`, so that string must outlive the call that
        // connects.
        const RVLogin login{.database = file.c_str()};
        connection = rvTransactionConnect(&login, nullptr);
        // SQLite waits at most one millisecond for a lock, so a locked database is reported at
        // once instead of delaying each attempt.
        ASSERT_EQ(rvTransactionExecute(connection, u"PRAGMA busy_timeout = 1", nullptr), 0);
    }
    // The control uses the connection, so it is freed first. The folder is removed last, when both
    // connections to its database are closed.
    void TearDown() override {
        rvFree(control);
        rvTransactionFree(connection);
        sqlite3_close(other);
        std::filesystem::remove_all(folder);
    }

    // Uses the connection of the other program, never that of the control. A failing statement is
    // reported, but the test continues.
    void run(const char* statements) const {
        EXPECT_EQ(sqlite3_exec(other, statements, nullptr, nullptr, nullptr), SQLITE_OK)
            << sqlite3_errmsg(other);
    }
    // Replaces the control and retrieves the three bills. Tests lock the database after this call,
    // because the retrieve itself needs it. A failed assertion leaves only this function, not the
    // test that called it.
    void open(const std::u16string& definition) {
        rvFree(control);
        control = compileControl(definition);
        const std::u16string library = folder.u16string();
        const char16_t* libraries[] = {library.c_str()};
        rvSetLibrary(control, libraries, 1);
        rvSetTrans(control, connection);
        ASSERT_EQ(rvRetrieve(control, nullptr, 0), 3);
    }
    // The handler is set after the first retrieve, so `errors` counts only what happens later. The
    // handler can't capture anything as a plain function pointer, which is why the counter is
    // static.
    void openWindow(const std::u16string& definition) {
        open(definition);
        errors = 0;
        DS_SetNotifyFunc(control, [](RVHandle, uint32_t, uintptr_t event, intptr_t, void*) {
            // The upper 16 bits hold the code of the event, so they are compared without the lower
            // ones.
            errors += event >> 16 == RV_EVENT_DATABASE_ERROR;
            return 0;
        });
        // The window takes over the control, and its handle replaces the old one, so TearDown
        // frees just one handle.
        control = rvCreateWindow(u"", u"", RV_STYLE_VISIBLE, 0, 0, 300, 200, nullptr, 0, nullptr, control);
    }
    // Paints the window and returns the number of rows in nested reports.
    std::intptr_t paint() const {
        // The picture has the size of the window, 300 by 200 pixels, and the last 300 in `pixels`
        // is the length of a line.
        std::vector<std::uint32_t> picture(300 * 200);
        const RVPixels pixels{picture.data(), 300, 200, 300};
        rvPaintDC(control, &pixels, nullptr);
        // Counted after painting, because painting is what makes a window retrieve its nested
        // rows.
        return rvSendMessage(control, RV_MSG_NESTED_ROW_COUNT, 0, 0);
    }
    // No message and an empty one both give "", so a test can compare with "" to see that an
    // earlier error is gone. The path class serves only to convert UTF-16 to a narrow string.
    std::string message() const {
        const char16_t* text = rvGetMessageText(control);
        return text ? std::filesystem::path(text).string() : "";
    }
    // A file that doesn't exist gives an empty string, which differs from "old". So a job that
    // deleted the old file would also be noticed.
    std::string content(const std::filesystem::path& file) const {
        std::ifstream input(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(input), {}};
    }
    // The text belongs to the caller and must be returned with rvStgFree, so it is copied first.
    // The tests expect "!" in place of a page that can't be completed.
    std::string answer(const char16_t* page) const {
        char16_t* text = rvDescribe(control, page);
        const std::string all = std::filesystem::path(text ? text : u"").string();
        rvStgFree(control, text);
        return all;
    }

    // A way to create a file from a report.
    struct Way {
        const char* name;
        // Returns a negative number if the file could not be created.
        std::function<int(RVHandle)> make;
    };
    // The functions use `name` of this fixture, so they must not outlive the test. All of them
    // write to the same path, which lets a test check one file whatever the way.
    std::vector<Way> ways() const {
        const auto save = [&](int code) {
            // `code` is captured by value, because the parameter no longer exists when the
            // returned function is called.
            return [&, code](RVHandle bills) { return rvSaveAs(bills, code, name.c_str(), RV_UTF8); };
        };
        return {
            {"PDF", save(RV_SAVE_PDF)},
            {"HTML", save(RV_SAVE_HTML)},
            {"HTML table", save(RV_SAVE_HTML_TABLE)},
            {"metafile", save(RV_SAVE_METAFILE)},
            {"snapshot", save(RV_SAVE_SNAPSHOT)},
            {"text", [&](RVHandle bills) { return rvSaveAsAscii(bills, name.c_str(), u";", u"", u"\n", 0); }},
            {"print",
             [&](RVHandle bills) {
                 // Printing takes its file name from a property instead of an argument, so it is
                 // set before the job. The result of rvModify is a string that has to be freed.
                 rvStgFree(bills, rvModify(bills, (u"rowvane.print.filename=\"" + name + u"\"").c_str()));
                 return rvPrint(bills, 0);
             }},
        };
    }

    // The process number keeps test programs that run at the same time apart. Members are
    // initialized in the order of their declaration, so `folder` must stay before `file`, and
    // `file` before `name`.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowvane-jobs-" + std::to_string(getpid()));
    const std::filesystem::path file = folder / "a.out";
    const std::u16string name = file.u16string();
    sqlite3* other = nullptr;  // another program that uses the same database file
    RVTransactionHandle connection = nullptr;
    RVHandle control = nullptr;
    static inline int errors = 0;  // the number of errors that the event handler of the window has received
};

// The rows come from a file of their own. So they are available while another program locks the names.
class NeededNames : public ReportJobs {
 protected:
    void SetUp() override {
        ReportJobs::SetUp();
        const std::filesystem::path file = folder / "rows.db";
        // The database is detached again below. Otherwise BEGIN EXCLUSIVE on this connection would
        // lock rows.db too, and the bills themselves would be unavailable.
        run(("ATTACH '" + file.string() + "' AS rows").c_str());
        // The copy has a fourth bill, in Bergen. So the names in row order are Bergen, Bergen,
        // Porto, Bergen.
        run("CREATE TABLE rows.bill AS SELECT * FROM bill; INSERT INTO rows.bill VALUES (4, 7); DETACH rows");
        const std::u16string database = file.u16string();
        const RVLogin login{.database = database.c_str()};
        rows = rvTransactionConnect(&login, nullptr);
        ASSERT_NE(rows, nullptr);
    }
    // The base class frees the control that retrieves through `rows`, so it has to run before that
    // connection is freed.
    void TearDown() override {
        ReportJobs::TearDown();
        rvTransactionFree(rows);
    }

    // Opens a control without a window if `style` is 0.
    void openNamed(std::uint32_t style) {
        // Unlike open(), this doesn't retrieve, so a test can set a filter, a sort order or a lock
        // before the first rows arrive.
        rvFree(control);
        control = compileControl(std::u16string(bills) + withTowns);
        const std::u16string library = folder.u16string();
        const char16_t* libraries[] = {library.c_str()};
        rvSetLibrary(control, libraries, 1);
        rvSetTrans(control, rows);
        // The names come from t.db and the bills from rows.db. The library must be set before this
        // line, because the child is created from towns.rv in that folder.
        rvSetTrans(rvFindChildInstance(control, u"town"), connection);
        if (style != 0)
            control = rvCreateWindow(u"", u"", style, 0, 0, 300, 200, nullptr, 0, nullptr, control);
    }
    // Returns the ids in their current order, one character each. This suffices because the tests
    // use ids below 10: after sorting by name in descending order, the four bills give "3124".
    std::string ids() const {
        std::string all;
        char16_t id[8];
        for (int row = 1; row <= rvRowCount(control); ++row) {
            rvGetItemString(control, row, 1, id, 8, RV_PRIMARY, 0);
            all += static_cast<char>(id[0]);
        }
        return all;
    }

    RVTransactionHandle rows = nullptr;
};

}  // namespace

// Each job runs twice with the same control, first while the database is locked and then after the
// lock is gone. No retrieve is called in between, so the job itself has to request the missing
// rows again.
TEST_F(ReportJobs, KeepTheOldFileIfRowsAreMissing) {
    for (const std::u16string inner : {withLines, withTowns})
        for (const Way& way : ways()) {
            // A text file contains no nested reports.
            if (inner == withLines && way.name == std::string("text")) continue;
            SCOPED_TRACE(way.name);
            std::ofstream(file) << "old";
            open(bills + inner);
            // An exclusive transaction also keeps readers out. COMMIT has no changes to write and
            // merely ends the lock.
            run("BEGIN EXCLUSIVE");
            EXPECT_LT(way.make(control), 0);
            EXPECT_EQ(content(file), "old");
            EXPECT_THAT(message(), testing::HasSubstr("database is locked"));
            run("COMMIT");
            EXPECT_GE(way.make(control), 0) << message();
            EXPECT_NE(content(file), "old");
            EXPECT_EQ(message(), "");
        }
}

// The database reports an error after some rows. They must not pass for all rows in the next attempt.
TEST_F(ReportJobs, FailEachTimeIfTheDatabaseReportsAnErrorBetweenTheRows) {
    // Views replace the tables under the same names. While `fault` is empty, they return the old
    // rows. With one row in it, they return an additional row whose abs() has no 64-bit result,
    // and SQLite stops with "integer overflow" after the good rows.
    run(R"(
        ALTER TABLE line RENAME TO lines; ALTER TABLE town RENAME TO towns; CREATE TABLE fault (x);
        CREATE VIEW line AS SELECT * FROM lines UNION ALL SELECT 3, abs(-9223372036854775807 - 1) FROM fault;
        CREATE VIEW town AS SELECT * FROM towns UNION ALL SELECT 9, abs(-9223372036854775807 - 1) FROM fault)");
    for (const std::u16string inner : {withLines, withTowns})
        for (const Way& way : ways()) {
            if (inner == withLines && way.name == std::string("text")) continue;
            SCOPED_TRACE(way.name);
            std::ofstream(file) << "old";
            open(bills + inner);
            run("INSERT INTO fault VALUES (1)");
            // The good rows of the first attempt are already there in the second, so a control
            // that only looked for existing rows would succeed now.
            for (int attempt = 0; attempt < 3; ++attempt) {
                EXPECT_LT(way.make(control), 0);
                EXPECT_EQ(content(file), "old");
                EXPECT_THAT(message(), testing::HasSubstr("integer overflow"));
                EXPECT_EQ(answer(u"rowvane.data.html"), "!");
            }
            run("DELETE FROM fault");
            EXPECT_GE(way.make(control), 0) << message();
            EXPECT_NE(content(file), "old");
            EXPECT_THAT(answer(u"rowvane.data.html"),
                        testing::HasSubstr(inner == withLines ? "Plums" : "Porto"));
        }
}

// The list of names shares the rows of `towns`, whose retrieve stopped after two good rows. The
// jobs must fail with the error of that other control, although the names of all bills are among
// those two rows.
TEST_F(ReportJobs, FailIfAListShowsTheRowsOfAnIncompleteControl) {
    run(R"(
        ALTER TABLE town RENAME TO towns; CREATE TABLE fault (x); INSERT INTO fault VALUES (1);
        CREATE VIEW town AS SELECT * FROM towns UNION ALL SELECT 9, abs(-9223372036854775807 - 1) FROM fault)");
    open(bills + std::u16string(withTowns));
    const RVHandle towns = compileControl(std::filesystem::path(content(folder / "towns.rv")).u16string());
    rvSetTrans(towns, connection);
    EXPECT_EQ(rvRetrieve(towns, nullptr, 0), RV_ERR_FAILED);
    ASSERT_EQ(rvShareData(towns, rvFindChildInstance(control, u"town")), 0);
    for (const Way& way : ways()) {
        SCOPED_TRACE(way.name);
        EXPECT_LT(way.make(control), 0);
        EXPECT_THAT(message(), testing::HasSubstr("integer overflow"));
    }
    run("DELETE FROM fault");
    // Both towns arrive now, and the bills need no retrieve of their own: the state of the sharing
    // control is enough to let the first way, PDF, succeed.
    EXPECT_EQ(rvRetrieve(towns, nullptr, 0), 2);
    EXPECT_GE(ways()[0].make(control), 0) << message();
    rvFree(towns);
}

TEST_F(ReportJobs, ContainNamesFromRowsThatAnotherWindowHasNotNeededYet) {
    // Adds 291 towns, from 10 to 300, to the two that exist. All bills get town 299, which is
    // number 292 in the list and thus far beyond the rows that the window retrieves at first.
    run("WITH n(i) AS (SELECT 10 UNION ALL SELECT i + 1 FROM n WHERE i < 300) "
        "INSERT INTO town SELECT i, 'Town ' || i FROM n; UPDATE bill SET town = 299");
    RVHandle towns = compileControl(std::filesystem::path(content(folder / "towns.rv")).u16string());
    rvModify(towns, u"rowvane.retrieve.asneeded=yes");
    rvSetTrans(towns, connection);
    towns = rvCreateWindow(u"", u"", RV_STYLE_VISIBLE, 0, 0, 300, 200, nullptr, 0, nullptr, towns);
    // Fewer than 100 of the 293 rows are there, so the page below can contain "Town 299" only if
    // the remaining ones are retrieved for it.
    EXPECT_LT(rvRetrieve(towns, nullptr, 0), 100);
    open(bills + std::u16string(withTowns));
    ASSERT_EQ(rvShareData(towns, rvFindChildInstance(control, u"town")), 0);
    EXPECT_THAT(answer(u"rowvane.data.html"), testing::HasSubstr("Town 299"));
    rvFree(towns);
}

// These properties return pages that a host program publishes.
TEST_F(ReportJobs, PublishNoIncompletePages) {
    // Each page starts with a new control, so no nested rows from an earlier page can hide the
    // lock.
    for (const std::u16string inner : {withLines, withTowns})
        for (const char16_t* page : {u"rowvane.data.html", u"rowvane.data.xhtml", u"rowvane.data.xmlweb"}) {
            open(bills + inner);
            run("BEGIN EXCLUSIVE");
            EXPECT_EQ(answer(page), "!");
            run("COMMIT");
            EXPECT_THAT(answer(page), testing::HasSubstr(inner == withLines ? "Plums" : "Porto"));
        }
}

// The window has retrieved as many rows as it shows. One of the following rows can't be retrieved.
TEST_F(ReportJobs, KeepTheOldFileIfTheListIsIncomplete) {
    // The query yields 500 rows and fails at 400. The window is 200 high and each row 20, so about
    // ten rows are visible and the first retrieve ends without an error. Only a job that needs all
    // rows reaches the fault.
    const auto openList = [&] {
        rvFree(control);
        control = compileControl(uR"(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type=long name=id dbname="id") retrieve.asneeded=yes
                retrieve="WITH RECURSIVE n(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n WHERE id < 500)
                    SELECT CASE id WHEN 400 THEN abs(-9223372036854775807 - 1) ELSE id END AS id FROM n")
            column(band=detail id=1 x="0" y="0" width="50" height="18"))");
        control = rvCreateWindow(u"", u"", RV_STYLE_VISIBLE, 0, 0, 300, 200, nullptr, 0, nullptr, control);
        rvSetTrans(control, connection);
        const int there = rvRetrieve(control, nullptr, 0);
        // Checks the premise of the test: with 0 rows or with all of them, the failures below
        // would prove nothing. The assertion leaves only the lambda.
        ASSERT_TRUE(there > 0 && there < 100) << there;
    };
    for (const Way& way : ways()) {
        SCOPED_TRACE(way.name);
        std::ofstream(file) << "old";
        openList();
        EXPECT_LT(way.make(control), 0);
        EXPECT_EQ(content(file), "old");
        EXPECT_THAT(message(), testing::HasSubstr("integer overflow"));
    }
    for (const char16_t* page :
         {u"rowvane.data.html", u"rowvane.data.htmltable", u"rowvane.data.xslfo",
          u"rowvane.htmltable.stylesheet", u"rowvane.data.xhtml", u"rowvane.data.xml"}) {
        SCOPED_TRACE(std::filesystem::path(page).string());
        openList();
        EXPECT_EQ(answer(page), "!");
    }
}

// Old definitions that name a missing table can still be printed.
TEST_F(ReportJobs, SucceedWithoutAMissingTable) {
    // A table that doesn't exist won't appear by waiting, so the job succeeds without the lines.
    // The reason remains in the message until the table is there again, even if it is empty.
    run("DROP TABLE line");
    open(std::u16string(bills) + withLines);
    const std::filesystem::path file = folder / "a.html";
    EXPECT_EQ(rvSaveAs(control, RV_SAVE_HTML, file.u16string().c_str(), RV_UTF8), 3);
    EXPECT_THAT(message(), testing::HasSubstr("no such table: line"));
    run("CREATE TABLE line (bill, what)");
    EXPECT_EQ(rvSaveAs(control, RV_SAVE_HTML, file.u16string().c_str(), RV_UTF8), 3);
    EXPECT_EQ(message(), "");
}

// The missing rows are reported for each file, but the user sees only one message box.
TEST_F(ReportJobs, NotifyTheUserOnceOfMissingRows) {
    run("DROP TABLE line; DROP TABLE town");
    // Static, because showMessage is a function without captures.
    static int boxes;
    const RVDesktop desktop{.size = sizeof desktop,
                            .showMessage = [](void*, const RVMessageQuestion*) { return ++boxes; }};
    // The desktop isn't set for a particular control, so it has to be reset at the end or it would
    // affect later tests.
    rvSetDesktop(&desktop);
    // Names a report that isn't in the library. No query runs, so there is a message box but no
    // database error event, and `errors` stays 0 in this case.
    const std::u16string absent =
        uR"(report(band=detail x="0" y="20" width="200" height="20" dataobject="absent"))";
    const std::pair<std::u16string, const char*> missing[] = {
        {withLines, "no such table: line"}, {withTowns, "no such table: town"}, {absent, "absent failed"}};
    for (const auto& [inner, reason] : missing) {
        SCOPED_TRACE(reason);
        boxes = 0;
        openWindow(bills + inner);
        paint();
        // PDF is repeated at the end to check that neither a new format nor a known one opens
        // another box. Painting in between must not open one either.
        for (const int format : {RV_SAVE_PDF, RV_SAVE_HTML, RV_SAVE_CSV, RV_SAVE_PDF}) {
            EXPECT_GT(rvSaveAs(control, format, name.c_str(), RV_UTF8), 0);
            if (format != RV_SAVE_CSV) EXPECT_THAT(message(), testing::HasSubstr(reason));
            paint();
        }
        EXPECT_EQ(boxes, 1);
        EXPECT_EQ(errors, inner == absent ? 0 : 1);
    }
    rvSetDesktop(nullptr);
}

// The user is notified once. The rows appear when the database is available again.
TEST_F(ReportJobs, AWindowRetrievesMissingRowsLater) {
    openWindow(std::u16string(bills) + withLines);
    run("BEGIN EXCLUSIVE");
    EXPECT_EQ(paint(), 0);
    run("COMMIT");
    // The lock is gone, but a window doesn't try again with every paint, so there are still no
    // rows. After 1.1 seconds the next paint retrieves one line for each of the three bills.
    EXPECT_EQ(paint(), 0);
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    EXPECT_EQ(paint(), 3);
    EXPECT_EQ(errors, 1);
}

TEST_F(NeededNames, LetARetrieveFailInsteadOfFilteringByCodes) {
    // The unary plus gives the constant the same type as 0, which the braced list needs.
    for (const std::uint32_t style : {0, +RV_STYLE_DATA_STORE}) {
        openNamed(style);
        rvSetFilter(control, u"lookupdisplay(town) = 'Bergen'");
        // The bills can still be read from rows.db, only the names can't. Comparing the bare code
        // 7 with 'Bergen' would drop every row and look like a valid empty result, so the retrieve
        // has to fail instead.
        run("BEGIN EXCLUSIVE");
        for (int attempt = 0; attempt < 2; ++attempt) {
            EXPECT_EQ(rvRetrieve(control, nullptr, 0), RV_ERR_FAILED);
            EXPECT_EQ(ids(), "");
            EXPECT_THAT(message(), testing::HasSubstr("database is locked"));
        }
        run("COMMIT");
        EXPECT_EQ(rvRetrieve(control, nullptr, 0), 3);
        EXPECT_EQ(message(), "");
    }
    // A window shows its rows without them.
    openNamed(RV_STYLE_VISIBLE);
    // Porto comes before Bergen in descending order, so bill 3 moves to the front and the others
    // keep their order. While the names are locked, the window still returns all four rows.
    rvSetSort(control, u"lookupdisplay(town) D");
    run("BEGIN EXCLUSIVE");
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 4);
    run("COMMIT");
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 4);
    EXPECT_EQ(ids(), "3124");
}

TEST_F(NeededNames, AreRequestedAgainByEachCallThatFailed) {
    for (const std::uint32_t style : {0, +RV_STYLE_DATA_STORE, +RV_STYLE_VISIBLE}) {
        openNamed(style);
        ASSERT_EQ(rvRetrieve(control, nullptr, 0), 4);
        rvSetSort(control, u"lookupdisplay(town) D");
        rvSetFilter(control, u"lookupdisplay(town) = 'Bergen'");
        run("BEGIN EXCLUSIVE");
        // With codes instead of names, '7' <> 'Bergen' would be true and row 1 a wrong match. An
        // error is the only correct answer here, and the failed calls must leave the rows as they
        // are.
        EXPECT_EQ(rvFind(control, u"lookupdisplay(town) <> 'Bergen'", 1, 4), RV_ERR_FAILED);
        EXPECT_EQ(rvSort(control), RV_ERR_FAILED);
        EXPECT_EQ(rvFilter(control), RV_ERR_FAILED);
        EXPECT_EQ(ids(), "1234");
        run("COMMIT");
        EXPECT_EQ(rvSort(control), 1);
        EXPECT_EQ(ids(), "3124");
        // The rows are in the order 3, 1, 2, 4 by now, so the first bill in Bergen is in row 2.
        EXPECT_EQ(rvFind(control, u"lookupdisplay(town) = 'Bergen'", 1, 4), 2);
        EXPECT_EQ(rvFilter(control), 1);
        EXPECT_EQ(ids(), "124");
    }
}

TEST_F(NeededNames, AreNotRequiredIfTheyAreMissingForGood) {
    run("DROP TABLE town");
    openNamed(0);
    // Without the table, lookupdisplay returns the code itself. The filter keeps bills 1, 2 and 4,
    // and the search finds bill 2 in row 2.
    rvSetFilter(control, u"lookupdisplay(town) = '7'");
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 3);
    EXPECT_EQ(rvFind(control, u"lookupdisplay(town) = '7' and id > 1", 1, 3), 2);
}

// For example, while another program replaces the library.
TEST_F(NeededNames, AreSearchedForAgainIfTheirReportWasMissing) {
    const std::filesystem::path towns = folder / "towns.rv", away = folder / "away";
    // Makes the order of the names differ from that of the codes: 7 comes before 8, but Aachen
    // before Bergen. So the ids tell whether the rows were sorted by codes, "123", or by names,
    // "312".
    run("UPDATE town SET name = 'Aachen' WHERE id = 8");
    for (const std::uint32_t style : {0, +RV_STYLE_DATA_STORE, +RV_STYLE_VISIBLE}) {
        std::filesystem::rename(towns, away);
        open(std::u16string(bills) + withTowns);
        if (style != 0)
            control = rvCreateWindow(u"", u"", style, 0, 0, 300, 200, nullptr, 0, nullptr, control);
        rvSetSort(control, u"lookupdisplay(town) A");
        EXPECT_EQ(rvRetrieve(control, nullptr, 0), 3);
        // The new row 9 goes between bills 1 and 2 and has no town. If the rows were sorted by
        // codes again, it would not stay there.
        rvSetItemFromText(control, rvInsertRow(control, 2), 1, RV_PRIMARY, u"9");
        EXPECT_EQ(rvFind(control, u"lookupdisplay(town) = 'Aachen'", 1, 4), 0);
        EXPECT_GT(rvSaveAsAscii(control, name.c_str(), u";", u"", u"\n", 0), 0);
        EXPECT_EQ(ids(), "1923") << "the rows aren't sorted by codes again";

        std::filesystem::rename(away, towns);
        EXPECT_NE(rvFindChildInstance(control, u"town"), nullptr);
        // The search first repeats the sort that had no names. The row without a town comes first,
        // then Aachen in row 2. In the old order, "1923", the result would have been 4.
        EXPECT_EQ(rvFind(control, u"lookupdisplay(town) = 'Aachen'", 1, 4), 2);
        EXPECT_EQ(ids(), "9312");
        EXPECT_EQ(rvRetrieve(control, nullptr, 0), 3);
        EXPECT_EQ(ids(), "312");
    }
}

TEST_F(NeededNames, AreFoundAsSoonAsTheirLibraryExists) {
    open(std::u16string(bills) + withTowns);
    const std::filesystem::path late = folder / "late";
    const std::u16string library = late.u16string();
    const char16_t* libraries[] = {library.c_str()};
    // The folder doesn't exist yet. The search finds nothing, but this is no error, and it must
    // not be remembered as the final state.
    rvSetLibrary(control, libraries, 1);
    for (int attempt = 0; attempt < 2; ++attempt)
        EXPECT_EQ(rvFind(control, u"lookupdisplay(town) = 'Porto'", 1, 3), 0);
    std::filesystem::create_directory(late);
    std::filesystem::copy(folder / "towns.rv", late);
    EXPECT_EQ(rvFind(control, u"lookupdisplay(town) = 'Porto'", 1, 3), 3);
}

TEST_F(NeededNames, AreDisplayedAfterTheNextRetrieve) {
    std::filesystem::rename(folder / "towns.rv", folder / "away");
    open(std::u16string(bills) + withTowns);
    // The report with the names is missing, so the code is displayed. The next retrieve looks for
    // it again and replaces 7 by its name.
    EXPECT_EQ(answer(u"evaluate('lookupdisplay(town)', 1)"), "7");
    std::filesystem::rename(folder / "away", folder / "towns.rv");
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 3);
    EXPECT_EQ(answer(u"evaluate('lookupdisplay(town)', 1)"), "Bergen");
    EXPECT_EQ(message(), "");
}

TEST_F(NeededNames, KeepTheRowsToWhichOthersCantBeAppended) {
    openNamed(0);
    DS_SetNotifyFunc(control, [](RVHandle changed, uint32_t, uintptr_t event, intptr_t, void*) {
        // The return code 2 lets the retrieve append to the existing rows instead of discarding
        // them.
        if (event >> 16 == RV_EVENT_RETRIEVE_START) rvSetRC(nullptr, 2, changed);
        return 0;
    });
    for (const char16_t* id : {u"9", u"8"})
        rvSetItemFromText(control, rvInsertRow(control, 0), 1, RV_PRIMARY, id);
    rvSetSort(control, u"lookupdisplay(town) D, id A");
    run("BEGIN EXCLUSIVE");
    // The two rows that the user added must survive the failed retrieve unchanged, and none of the
    // bills may be left behind them.
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), RV_ERR_FAILED);
    EXPECT_EQ(ids(), "98");
    EXPECT_EQ(rvModifiedCount(control), 2);
    run("COMMIT");
    // Two old rows and four new ones. Sorted by name in descending order, then by id: Porto has 3,
    // Bergen 1, 2 and 4, and the rows without a town, 8 and 9, come last.
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 6);
    EXPECT_EQ(ids(), "312489");
}

// An empty crosstab would look like a crosstab without data.
TEST_F(NeededNames, LeaveACrosstabIncompleteIfTheyAreMissing) {
    // No separate connection is set for the names here, so they are read through `rows` as well.
    // It therefore needs t.db attached and the same short timeout.
    rvTransactionExecute(rows, u"PRAGMA busy_timeout = 1", nullptr);
    rvTransactionExecute(rows, (u"ATTACH '" + (folder / "t.db").u16string() + u"' AS names").c_str(),
                         nullptr);
    // The raw string has a delimiter of its own, because the text contains a parenthesis followed
    // by a quote, which would end a plain one.
    control = compileControl(uR"=(
        release 10.5; rowvane(units=1 processing=4 crosstab.dynamic=yes) detail(height=20)
        table(column=(type=long name=town dbname="town") column=(type=number name=n dbname="n")
            retrieve="SELECT town, id FROM main.bill" filter="lookupdisplay(town) = 'Porto'")
        crosstab(band=foreground rows="town" columns="id" values="count(id for crosstab)"
            sourcenames="town, id")
        column(band=detail id=1 x="0" y="0" width="90" height="18" ddrv.name="towns"
            ddrv.displaycolumn="name" ddrv.datacolumn="id" ddrv.autoretrieve=yes))=");
    const std::u16string library = folder.u16string();
    const char16_t* libraries[] = {library.c_str()};
    rvSetLibrary(control, libraries, 1);
    rvSetTrans(control, rows);
    run("BEGIN EXCLUSIVE");
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), RV_ERR_FAILED);
    run("COMMIT");
    // The database is available again, but the crosstab was never built. Saving must still fail
    // until a retrieve succeeds, which then gives one row, for Porto.
    EXPECT_LT(rvSaveAsAscii(control, name.c_str(), u";", u"", u"\n", 0), 0);
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 1);
    EXPECT_GT(rvSaveAsAscii(control, name.c_str(), u";", u"", u"\n", 0), 0);
}

// The names of `id` are available again, but not those of `town`.
TEST_F(NeededNames, SortAWindowEvenIfTheCallThatFoundThemFailed) {
    const std::filesystem::path unreadable = folder / "regions.rv";
    // On Linux, this link can be opened, but reading from its start fails with an input/output
    // error. So the definition counts as unreadable, not as missing.
    std::filesystem::create_symlink("/proc/self/mem", unreadable);
    // The names run against the ids, so sorting by them turns "1234" into "4321".
    run("INSERT INTO town VALUES (1, 'D'), (2, 'C'), (3, 'B'), (4, 'A')");
    openNamed(RV_STYLE_VISIBLE);
    rvStgFree(control, rvModify(control, uR"(town.ddrv.name="regions" id.ddrv.name="towns"
        id.ddrv.displaycolumn="name" id.ddrv.datacolumn="id" id.ddrv.autoretrieve=yes)"));
    rvSetTrans(rvFindChildInstance(control, u"id"), connection);
    rvSetSort(control, u"lookupdisplay(id) A");
    run("BEGIN EXCLUSIVE");
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 4);
    run("COMMIT");
    // The search gets the names of `id`, but fails at those of `town`. The sort that waits for the
    // names of `id` must not be forgotten because of that.
    EXPECT_EQ(rvFind(control, u"lookupdisplay(id) = 'A' and lookupdisplay(town) = 'North'", 1, 4),
              RV_ERR_FAILED);
    EXPECT_EQ(ids(), "1234");
    // Now the definition is missing instead of unreadable, so it no longer stops the job, and the
    // pending sort is carried out.
    std::filesystem::remove(unreadable);
    EXPECT_GT(rvSaveAsAscii(control, name.c_str(), u";", u"", u"\n", 0), 0);
    EXPECT_EQ(ids(), "4321");
}

// The filter isn't applied again to a row that the user has added since.
TEST_F(NeededNames, OnlyRepeatWhatReadsThem) {
    openNamed(RV_STYLE_VISIBLE);
    rvSetSort(control, u"lookupdisplay(town) D");
    // The filter reads only the id, so the locked names affect just the sort. Applying both again
    // would remove the new row 5, but the result "3125" still has it at the end.
    rvSetFilter(control, u"id < 4");
    run("BEGIN EXCLUSIVE");
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 3);
    rvSetItemFromText(control, rvInsertRow(control, 0), 1, RV_PRIMARY, u"5");
    EXPECT_LT(rvSaveAsAscii(control, name.c_str(), u";", u"", u"\n", 0), 0);
    run("COMMIT");
    EXPECT_GT(rvSaveAsAscii(control, name.c_str(), u";", u"", u"\n", 0), 0);
    EXPECT_EQ(ids(), "3125");
}

TEST_F(ReportJobs, ShowWhyAButtonPrintsNothingEvenIfTheLastJobWasCanceled) {
    openWindow(bills);
    DS_SetNotifyFunc(control, [](RVHandle printed, uint32_t, uintptr_t event, intptr_t, void*) {
        // Cancels the job at its first page. The handler stays in place for the second job, which
        // must fail because of its rows before that.
        if (event >> 16 == RV_EVENT_PRINT_PAGE) rvPrintCancel(printed);
        return 0;
    });
    int messages = 0;
    const RVDesktop desktop{.size = sizeof desktop,
                            .context = &messages,
                            .runDialog = [](void* count, RVHandle) { ++*static_cast<int*>(count); }};
    rvSetDesktop(&desktop);
    rvStgFree(control, rvModify(control, (u"rowvane.print.filename=\"" + name + u"\"").c_str()));
    // A canceled job is the user's own decision, so the result is -1 but no dialog appears.
    EXPECT_EQ(rvRunAction(control, RV_ACTION_PRINT), -1);
    EXPECT_EQ(messages, 0);
    // The database reports an error after the first rows, so that the control is incomplete.
    rvStgFree(control, rvModify(control, uR"=(rowvane.table.select="SELECT id, town FROM bill
        UNION ALL SELECT 9, abs(-9223372036854775807 - 1)")="));
    // Discards the rows of the old query, so the control has only those that arrive before the
    // error.
    rvReset(control);
    EXPECT_LT(rvRetrieve(control, nullptr, 0), 0);
    // Whatever the retrieve has shown doesn't count, only the dialog of the print action.
    messages = 0;
    EXPECT_LT(rvRunAction(control, RV_ACTION_PRINT), 0);
    EXPECT_EQ(messages, 1);
    rvSetDesktop(nullptr);
}

// For example, while another program installs new reports.
TEST_F(ReportJobs, FailWhileALibraryCannotBeRead) {
    const std::u16string library = (folder / "reports.qfl").u16string();
    const RVHandle towns = compileControl(std::filesystem::path(content(folder / "towns.rv")).u16string());
    // A library is itself an SQLite database, so another connection can lock it like the data.
    ASSERT_EQ(rvSaveLibrary(towns, library.c_str(), u"towns"), 1);
    rvFree(towns);
    open(std::u16string(bills) + withTowns);
    const char16_t* libraries[] = {library.c_str()};
    rvSetLibrary(control, libraries, 1);
    sqlite3* installer = nullptr;
    sqlite3_open((folder / "reports.qfl").c_str(), &installer);
    sqlite3_exec(installer, "BEGIN EXCLUSIVE", nullptr, nullptr, nullptr);
    EXPECT_LT(rvSaveAs(control, RV_SAVE_HTML, name.c_str(), RV_UTF8), 0);
    EXPECT_THAT(message(), testing::HasSubstr("reports.qfl: database is locked"));
    // Closing the connection rolls back its open transaction, which releases the lock on the
    // library.
    sqlite3_close(installer);
    EXPECT_GT(rvSaveAs(control, RV_SAVE_HTML, name.c_str(), RV_UTF8), 0);
    EXPECT_THAT(content(file), testing::HasSubstr("Porto"));
}

TEST_F(ReportJobs, AWindowShowsOtherNamesIfALibraryCannotBeRead) {
    // The link exists but can't be read, so this isn't the case of a missing definition. The
    // window shows the code 1 for `id`, and the names of `town` aren't affected.
    std::filesystem::create_symlink("/proc/self/mem", folder / "locked.rv");
    open(std::u16string(bills) + withTowns);
    rvStgFree(control, rvModify(control, uR"(id.ddrv.name="locked" id.ddrv.displaycolumn="name"
        id.ddrv.datacolumn="id" id.ddrv.autoretrieve=yes)"));
    control = rvCreateWindow(u"", u"", RV_STYLE_VISIBLE, 0, 0, 300, 200, nullptr, 0, nullptr, control);
    EXPECT_EQ(answer(u"evaluate('lookupdisplay(id)', 1)"), "1");
    EXPECT_EQ(answer(u"evaluate('lookupdisplay(town)', 1)"), "Bergen");
}

TEST_F(ReportJobs, FailWhileADefinitionInAFolderCannotBeRead) {
    const std::filesystem::path lines = folder / "lines.rv", towns = folder / "towns.rv",
                                away = folder / "away";
    for (const std::filesystem::path& definition : {lines, towns}) {
        open(bills + std::u16string(definition == lines ? withLines : withTowns));
        // The definition is replaced after the bills are there, so the job is the first to meet
        // the unreadable one. The second attempt checks that the failure isn't taken for a missing
        // report.
        std::filesystem::rename(definition, away);
        std::filesystem::create_symlink("/proc/self/mem", definition);
        for (int attempt = 0; attempt < 2; ++attempt)
            EXPECT_LT(rvSaveAs(control, RV_SAVE_HTML, name.c_str(), RV_UTF8), 0);
        EXPECT_THAT(message(), testing::HasSubstr("Input/output error"));
        if (definition == lines) {
            // Assigning the same report again has to read its definition, so it returns an error
            // text instead of null.
            char16_t* error = rvModify(control, u"lines.dataobject=\"lines\"");
            EXPECT_NE(error, nullptr);
            rvStgFree(control, error);
        }
        // Renaming replaces the link itself, so the original definition is back and the same
        // control can be saved.
        std::filesystem::rename(away, definition);
        EXPECT_GT(rvSaveAs(control, RV_SAVE_HTML, name.c_str(), RV_UTF8), 0);
        EXPECT_THAT(content(file), testing::HasSubstr(definition == lines ? "Plums" : "Porto"));
    }
}

// The job begins by sorting the rows again, because the names are available now.
TEST_F(ReportJobs, CanBeginAfterAnEventHandlerHasDestroyedAControlAtTheBeginningOfOne) {
    std::filesystem::rename(folder / "towns.rv", folder / "away");
    run("UPDATE town SET name = 'Aachen' WHERE id = 8");
    open(std::u16string(bills) + withTowns);
    rvStgFree(control, rvModify(control, u"id.tabsequence=10"));
    rvSetSort(control, u"lookupdisplay(town) A");
    // Without the report the rows are sorted by codes, and the first job succeeds that way. Aachen
    // makes the order by names different, so there is something to sort when the report is back.
    EXPECT_EQ(rvSort(control), 1);
    EXPECT_GT(rvSaveAs(control, RV_SAVE_HTML, name.c_str(), RV_UTF8), 0);
    std::filesystem::rename(folder / "away", folder / "towns.rv");
    // Frees the control in the first event that reaches the handler. With all events enabled
    // below, this happens while the job is still using it.
    DS_SetNotifyFunc(control,
                     [](RVHandle freed, uint32_t, uintptr_t, intptr_t, void*) { return rvFree(freed); });
    rvSetEventFlags(nullptr, ~0u, ~0u, control);
    EXPECT_LT(rvSaveAs(control, RV_SAVE_HTML, name.c_str(), RV_UTF8), 0);
    // The handle is recognized as invalid after the control is gone. The new control then shows
    // that the interrupted job left nothing behind that keeps later jobs from starting.
    EXPECT_EQ(rvRowCount(control), RV_ERR_HANDLE);
    open(std::u16string(bills) + withTowns);
    EXPECT_GT(rvSaveAs(control, RV_SAVE_HTML, name.c_str(), RV_UTF8), 0);
}
