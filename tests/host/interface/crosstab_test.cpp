/*
 * Drives crosstabs through the public interface: reports become crosstabs, dynamic crosstabs
 * become static ones, their lists are replaced and a definition is saved and read back. The tests
 * that need rows compile a definition, attach a transaction with rvSetTrans, retrieve, and mostly
 * compare the text of rowvane.data, where tabs separate columns and CRLF separates rows. The
 * columns of a crosstab come from the retrieved values, so a conversion needs a retrieve first.
 * The caller owns what it is handed: strings go back through rvStgFree, a converted crosstab gets
 * its own rvFree, and the transaction is freed after the controls that use it.
 */
#include <gtest/gtest.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cstdio>
#include <string>

#include "rowvane/engine_functions.h"
#include "tests/support/compile_control.h"

// The literal rows cover the cases of a pivot: N has two rows for 2003 that must be added up, and
// S has no row for 2004, which must leave an empty cell.
TEST(CrosstabInterface, ConvertsAReportIntoACrosstab) {
    const RVHandle report = compileControl(uR"=(
        release 10.5; detail(height=20)
        table(column=(type=char(9) name=region dbname="region")
            column=(type=number name=year dbname="year")
            column=(type=number name=amount dbname="amount")
            retrieve="SELECT 'N', 2003, 10 UNION ALL SELECT 'S', 2003, 5 UNION ALL SELECT 'N', 2004, 20
                UNION ALL SELECT 'N', 2003, 1")
        crosstab(band=foreground columns="year" rows="region" values="sum(amount for crosstab)"))=");
    RVLogin login{};
    // An in-memory database is enough here, because the SELECT statements have no FROM clause and
    // need no table.
    login.database = u":memory:";
    const RVTransactionHandle transaction = rvTransactionConnect(&login, nullptr);
    rvSetTrans(report, transaction);
    RVHandle fixed = nullptr, dynamic = nullptr;
    EXPECT_EQ(rvCrosstabDef(report, &fixed), nullptr) << "there are no rows yet";
    EXPECT_EQ(rvRetrieve(report, nullptr, 0), 4);
    // ASSERT stops the test here, since everything below works on the two handles.
    ASSERT_NE(rvCrosstabDef(report, &fixed), nullptr);
    ASSERT_NE(rvCrosstabDefDynamic(report, &dynamic), nullptr);
    // Copies the answer before the buffer is released, and turns a null answer into an empty
    // string so that the comparison can't dereference it.
    auto ask = [](RVHandle crosstab, const char16_t* request) {
        char16_t* text = rvDescribe(crosstab, request);
        std::u16string answer = text ? text : u"";
        rvStgFree(crosstab, text);
        return answer;
    };
    // The four source rows contain 2003 three times and 2004 once. Each year is listed once, in
    // ascending order.
    EXPECT_EQ(ask(fixed, u"rowvane.table.crosstabdata(0)"), u"2003\t2004");
    // The conversion adds a sort by the row expression, although the source report has no sort of
    // its own.
    EXPECT_EQ(ask(fixed, u"rowvane.table.sort"), u"region A");
    for (RVHandle crosstab : {fixed, dynamic}) {
        EXPECT_EQ(rvRetrieve(crosstab, nullptr, 0), 2);
        // N has 10 + 1 = 11 for 2003 and 20 for 2004. S has 5 for 2003, and its missing 2004 shows
        // as nothing after the last tab.
        EXPECT_EQ(ask(crosstab, u"rowvane.data"), u"N\t11\t20\r\nS\t5\t");
        // Evaluated for row 1, the total covers that row alone: 11 + 20 = 31 for N. The sum over
        // both regions would be 36.
        EXPECT_EQ(ask(crosstab, u"evaluate('grand_sum_amount', 1)"), u"31");
    }

    rvReset(report);
    // SQLite raises an integer overflow for abs() of the smallest 64-bit integer. The error comes
    // with the second row, so the first row has already been delivered when the statement fails.
    rvSetSelectStatement(report,
                         u"SELECT 'N', 2003, 10 UNION ALL SELECT 'S', 2004, abs(-9223372036854775807 - 1)");
    EXPECT_EQ(rvRetrieve(report, nullptr, 0), RV_ERR_FAILED);
    // The row that arrived before the error stays in the report. The year 2004 was in the lost
    // row, so a static crosstab made now would know 2003 alone, and the conversion is refused.
    EXPECT_EQ(rvRowCount(report), 1);
    RVHandle partial = nullptr;
    EXPECT_EQ(rvCrosstabDef(report, &partial), nullptr) << "a column would be missing";
    // partial is not in this list, because the refused conversion left it null.
    for (RVHandle made : {report, fixed, dynamic}) rvFree(made);
    rvTransactionFree(transaction);
}

TEST(CrosstabInterface, ConvertsADynamicCrosstabIntoAStaticOne) {
    // The data is in a file because two connections must see it, the one of the test and the one
    // of the transaction, and an in-memory database is private to its connection. The process id
    // keeps test processes that run at the same time apart.
    const std::string path = testing::TempDir() + "rowvane_crosstab" + std::to_string(getpid()) + ".db";
    // A file left by an aborted run would make CREATE TABLE fail.
    std::remove(path.c_str());
    sqlite3* database = nullptr;
    ASSERT_EQ(sqlite3_open(path.c_str(), &database), SQLITE_OK);
    auto run = [&](const char* statement) {
        ASSERT_EQ(sqlite3_exec(database, statement, nullptr, nullptr, nullptr), SQLITE_OK);
    };
    run("CREATE TABLE sale (city TEXT, year INTEGER, amount REAL)");
    run("INSERT INTO sale VALUES ('A', 2024, 1), ('A', 2025, 2)");

    // Widens the path byte by byte, which gives the same characters as long as the path is ASCII.
    // The string has to stay alive while login.database points into it.
    const std::u16string file(path.begin(), path.end());
    RVLogin login{};
    login.database = file.c_str();
    const RVTransactionHandle transaction = rvTransactionConnect(&login, nullptr);
    const RVHandle control = compileControl(uR"=(
        release 10.5; rowvane(processing=4 crosstab.dynamic=yes)
        table(retrieve="SELECT * FROM sale")
        crosstab(band=foreground rows="city" columns="year" values="sum(amount for crosstab)"))=");
    rvSetTrans(control, transaction);
    RVHandle fixed = nullptr, dynamic = nullptr;
    EXPECT_EQ(rvCrosstabDef(control, &fixed), nullptr) << "there are no columns yet";
    // Both sales are in city A, so the two source rows make one crosstab row.
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 1);
    EXPECT_NE(rvCrosstabDef(control, &fixed), nullptr);
    EXPECT_NE(rvCrosstabDefDynamic(control, &dynamic), nullptr);

    // Adds a year and a city after both conversions. The year separates the two results: the
    // static crosstab keeps the columns it was made with, while the dynamic one finds its columns
    // again at each retrieve.
    run("INSERT INTO sale VALUES ('A', 2026, 3), ('B', 2026, 4)");
    // Retrieves before reading, so the answer reflects the rows that were just inserted. Both
    // crosstabs have two rows, one for each city.
    auto data = [](RVHandle crosstab) {
        EXPECT_EQ(rvRetrieve(crosstab, nullptr, 0), 2);
        char16_t* text = rvDescribe(crosstab, u"rowvane.data");
        std::u16string rows = text;
        rvStgFree(crosstab, text);
        return rows;
    };
    // B was sold in 2026 alone, which has no column here. Its row is still present, with both
    // cells empty.
    EXPECT_EQ(data(fixed), u"A\t1\t2\r\nB\t\t");
    // 2026 has become a third column, with 3 for A and 4 for B.
    EXPECT_EQ(data(dynamic), u"A\t1\t2\t3\r\nB\t\t\t4");
    for (RVHandle made : {control, fixed, dynamic}) rvFree(made);
    rvTransactionFree(transaction);
    sqlite3_close(database);
    // The file is removed after both connections have been closed.
    std::remove(path.c_str());
}

namespace {

// Both rows have the kind 'a' but differ in region and year. Grouping by region therefore gives
// two rows and grouping by kind gives one, which shows which list a control is using.
constexpr char16_t salesByYear[] = uR"=(
    release 10.5; rowvane(processing=4)
    table(retrieve="SELECT 'N' AS region, 2024 AS year, 'a' AS kind, 1 AS amount
        UNION ALL SELECT 'S', 2025, 'a', 2")
    crosstab(band=foreground rows="region" columns="year" values="sum(amount for crosstab)"))=";

// Takes over a string returned by the library, copies it and releases it. It passes no control to
// rvStgFree, so the caller doesn't have to name one.
std::u16string answerOf(char16_t* text) {
    std::u16string answer = text ? text : u"";
    rvStgFree(nullptr, text);
    return answer;
}

}  // namespace

TEST(CrosstabInterface, NewListsDoNotAffectOtherControls) {
    const RVLogin login{.database = u":memory:"};
    const RVTransactionHandle transaction = rvTransactionConnect(&login, nullptr);
    const auto open = [&](const char16_t* definition) {
        const RVHandle made = compileControl(definition);
        rvSetTrans(made, transaction);
        EXPECT_EQ(rvRetrieve(made, nullptr, 0), 2);
        return made;
    };
    // The second control is converted from the first in one pass and compiled separately in the
    // other, because the two might share parts of their definition in different ways.
    for (const bool isMadeOfIt : {false, true}) {
        const RVHandle first = open(salesByYear);
        RVHandle second = nullptr;
        if (isMadeOfIt)
            rvCrosstabDef(first, &second);
        else
            second = open(salesByYear);
        ASSERT_EQ(rvShareData(first, second), 0);
        // An empty answer from rvModify means success; otherwise it contains the error.
        EXPECT_EQ(answerOf(rvModify(second, u"rowvane.crosstab.rows=\"kind\"")), u"");
        // The two controls share their data at this point, so new rows in the second one could
        // disturb the first one.
        EXPECT_EQ(rvRowCount(first), 2);
        EXPECT_EQ(rvRetrieve(second, nullptr, 0), 1);
        // The first control still groups by region, with one filled cell for each region.
        EXPECT_EQ(answerOf(rvDescribe(first, u"rowvane.data")), u"N\t1\t\r\nS\t\t2");
        // Both source rows fall into kind a, so 1 and 2 stand side by side under 2024 and 2025.
        EXPECT_EQ(answerOf(rvDescribe(second, u"rowvane.data")), u"a\t1\t2");
        rvFree(first);
        rvFree(second);
    }
    rvTransactionFree(transaction);
}

// The event handler receives the progress. It can read or destroy the crosstab, but not modify it.
TEST(CrosstabInterface, CannotBeModifiedWhileItIsComputed) {
    const RVLogin login{.database = u":memory:"};
    const RVTransactionHandle transaction = rvTransactionConnect(&login, nullptr);
    // The callbacks capture nothing, which lets them convert to a plain function pointer. They
    // work on the handle that they are given.
    const auto open = [&](RVOwnerCallback callback) {
        const RVHandle made = compileControl(salesByYear);
        rvSetTrans(made, transaction);
        DS_SetNotifyFunc(made, callback);
        return made;
    };
    RVHandle crosstab = open([](RVHandle told, uint32_t, uintptr_t event, intptr_t, void*) {
        // The upper 16 bits of the event contain its code. Other notifications are passed over.
        if (event >> 16 != RV_EVENT_CROSSTAB_MESSAGE) return 0;
        // A text that isn't empty is an error, so the change is refused, and the next line checks
        // that the old list is still in place.
        EXPECT_NE(answerOf(rvModify(told, u"rowvane.crosstab.rows=\"region,kind\"")), u"");
        EXPECT_EQ(answerOf(rvDescribe(told, u"rowvane.crosstab.rows")), u"region");
        return 0;
    });
    EXPECT_EQ(rvRetrieve(crosstab, nullptr, 0), 2);
    rvFree(crosstab);
    crosstab = open([](RVHandle told, uint32_t, uintptr_t event, intptr_t, void*) {
        // Destroys the control while rvRetrieve is still running on it. The retrieve must notice
        // this and return a negative code.
        if (event >> 16 == RV_EVENT_CROSSTAB_MESSAGE) rvFree(told);
        return 0;
    });
    // There is no rvFree after this, because the handler has already freed the crosstab.
    EXPECT_LT(rvRetrieve(crosstab, nullptr, 0), 0);
    rvTransactionFree(transaction);
}

// Needs no database: the test changes the values list, then an object in a group trailer, and
// checks that the second change survives both in the control and in its saved definition.
TEST(CrosstabInterface, KeepsChangesOfObjectsInItsGroups) {
    const RVHandle crosstab = compileControl(uR"=(
        release 10.5; rowvane(units=1 processing=4) detail(height=20)
        table(column=(type=char(20) name=region dbname="region")
            column=(type=number name=amount dbname="amount")
            retrieve="SELECT region, year, amount FROM sale")
        group(level=1 trailer.height=20 by=("region"))
        crosstab(band=foreground sourcenames="region,year,amount" rows="region" columns="year"
            values="sum(amount for crosstab)")
        text(band=trailer.1 name=note text="Note" x="0" y="0" width="90" height="18")
        column(band=detail id=1 name=region x="0" y="0" width="90" height="18"))=");
    EXPECT_EQ(answerOf(rvModify(crosstab, u"rowvane.crosstab.values=\"max(amount for crosstab)\"")), u"");
    EXPECT_EQ(answerOf(rvModify(crosstab, u"note.text=\"Hi\"")), u"") << "it waits for the next layout";
    EXPECT_EQ(answerOf(rvDescribe(crosstab, u"note.text")), u"Hi");
    // The saved text has to contain the waiting change too. Compiling it into a second control
    // proves this without relying on the state of the first.
    const std::u16string saved = answerOf(rvDescribe(crosstab, u"rowvane.syntax"));
    rvFree(crosstab);
    const RVHandle again = compileControl(saved);
    EXPECT_EQ(answerOf(rvDescribe(again, u"note.text")), u"Hi");
    rvFree(again);
}

TEST(CrosstabInterface, ReplacesTheListsOfACrosstab) {
    RVLogin login{};
    login.database = u":memory:";
    const RVTransactionHandle transaction = rvTransactionConnect(&login, nullptr);
    const RVHandle control = compileControl(uR"=(
        release 10.5; rowvane(processing=4 crosstab.dynamic=yes)
        table(retrieve="SELECT 'B' AS city, 2024 AS year, 1 AS amount UNION ALL SELECT 'A', 2025, 2")
        crosstab(band=foreground rows="city" columns="year" values="sum(amount for crosstab)"))=");
    rvSetTrans(control, transaction);
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 2);

    RVCrosstabModel model{};
    // An expression with an unknown column gives 0.
    EXPECT_EQ(rvCrosstabBuildModel(control, u"nowhere", u"year", u"sum(amount for crosstab)", &model), 0);
    // The columns come before the rows in this call. The control has city as its row and year as
    // its column, so this model exchanges the two.
    EXPECT_EQ(rvCrosstabBuildModel(control, u"city", u"year", u"sum(amount for crosstab)", &model), 1);
    // Each of the three lists has one entry: 1 + 1 + 1.
    EXPECT_EQ(model.rowCount + model.columnCount + model.valueCount, 3);
    EXPECT_TRUE(model.columnsChanged && model.rowsChanged && !model.valuesChanged);
    for (auto modify : {rvCrosstabModifyStatic, rvCrosstabModifyDynamic}) {
        RVHandle made = nullptr;
        ASSERT_NE(modify(control, &model, &made), nullptr);
        EXPECT_EQ(rvRetrieve(made, nullptr, 0), 2);
        char16_t* data = rvDescribe(made, u"rowvane.data");
        // After the exchange the years are rows and the cities A and B are columns. City B has 1
        // in 2024, and city A has 2 in 2025.
        EXPECT_EQ(std::u16string(data), u"2024\t\t1\r\n2025\t2\t");
        rvStgFree(made, data);
        rvFree(made);
    }

    RVCrosstabNames *source = nullptr, *columns = nullptr, *rows = nullptr, *values = nullptr;
    ASSERT_EQ(rvCrosstabNameLists(control, &source, &columns, &rows, &values), 1);
    ASSERT_EQ(source->count, 3);
    EXPECT_EQ(std::u16string(source->names[2]), u"amount");
    EXPECT_EQ(std::u16string(values->names[0]), u"sum(amount for crosstab)");
    // Each of the four lists is released by its own call.
    for (RVCrosstabNames* names : {source, columns, rows, values}) rvDeleteCrosstabSourceList(control, names);

    // The function table returns the same lists as arrays, for other modules.
    const RVExternalFunctions& engine = *CreateExternalFunctions();
    // The arrays come back in the order of the call, with the source names at index 0 and the
    // values at index 3.
    const char16_t** names[4] = {};
    int32_t counts[4] = {}, answer = 0;
    EXPECT_EQ(engine.CrosstabLists(control, &names[0], &counts[0], &names[1], &counts[1], &names[2],
                                   &counts[2], &names[3], &counts[3], &answer),
              1);
    EXPECT_EQ(answer, 1);
    ASSERT_EQ(counts[0], 3);
    EXPECT_EQ(std::u16string(names[0][2]), u"amount");
    EXPECT_EQ(std::u16string(names[3][0]), u"sum(amount for crosstab)");
    for (const char16_t** list : names) engine.FreeMemory(control, list);

    // The rows have the order of the groups of the crosstab.
    EXPECT_EQ(rvCrosstabSortCmp(control, u"city", 1, 2), 1);
    // City and year run in opposite directions, as B belongs to 2024 and A to 2025, so the two
    // comparisons have opposite signs. Both city names have one letter, so comparing their lengths
    // gives 0.
    EXPECT_EQ(rvCrosstabSortCmp(control, u"year", 1, 2), -1);
    EXPECT_EQ(rvCrosstabSortCmp(control, u"len(city)", 1, 2), 0);
    rvFree(control);
    rvTransactionFree(transaction);
}

TEST(CrosstabInterface, WritesADefinitionForDescribedColumns) {
    const RVSyntaxGenColumn columns[] = {
        {.name = u"id", .heading = u"No.", .type = RV_LONG, .characters = 10},
        {.name = u"name", .type = RV_TEXT, .characters = 20},
        {.name = u"paid", .type = RV_DATE}};
    // The description points to the array above, which must outlive the call.
    const RVSyntaxGenDesc description{.columns = columns, .columnCount = 3};
    char16_t error[256];
    char16_t* text = rvSyntaxFromDesc(&description, u"SELECT id, name FROM emp", nullptr, 0, nullptr, error);
    ASSERT_NE(text, nullptr);
    const RVHandle control = compileControl(text);
    rvStgFree(nullptr, text);
    // One request can name several attributes, and the answers come on separate lines. The column
    // without a heading gets one made from its name, so name becomes Name.
    char16_t* heading = rvDescribe(control, u"id_t.text name_t.text");
    EXPECT_EQ(std::u16string(heading), u"No.\nName");
    rvStgFree(control, heading);
    // The SELECT statement doesn't mention paid. It has an object all the same, because the
    // described columns decide what is written.
    char16_t* width = rvDescribe(control, u"paid.width");
    EXPECT_GT(std::u16string(width).size(), 1u);
    rvStgFree(control, width);
    // An invalid style gives no text, and the reason is written to the error buffer.
    EXPECT_EQ(rvSyntaxFromDesc(&description, nullptr, nullptr, 0, u"style(type=bogus)", error), nullptr);
    EXPECT_EQ(std::u16string(error), u"Style string 'style(type=bogus)' is not valid.");
    rvFree(control);
}
