#include <gtest/gtest.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cstdio>
#include <string>

#include "rowvane/rowvane.h"

TEST(CrosstabInterface, MakesACrosstabThatKeepsItsColumns) {
    const std::string path = testing::TempDir() + "rowvane_crosstab" + std::to_string(getpid()) + ".db";
    std::remove(path.c_str());
    sqlite3* database = nullptr;
    ASSERT_EQ(sqlite3_open(path.c_str(), &database), SQLITE_OK);
    auto run = [&](const char* statement) {
        ASSERT_EQ(sqlite3_exec(database, statement, nullptr, nullptr, nullptr), SQLITE_OK);
    };
    run("CREATE TABLE sale (city TEXT, year INTEGER, amount REAL);"
        "INSERT INTO sale VALUES ('A', 2024, 1), ('A', 2025, 2)");

    const std::u16string file(path.begin(), path.end());
    RVLogin login{};
    login.database = file.c_str();
    const RVTransactionHandle transaction = rvTransactionConnect(&login, nullptr);
    const RVHandle control = rvCompile(
        u"release 10.5; rowvane(processing=4 crosstab.dynamic=yes) table(retrieve=\"SELECT * FROM sale\") "
        u"crosstab(band=foreground rows=\"city\" columns=\"year\" values=\"sum(amount for crosstab)\")",
        nullptr, nullptr, nullptr);
    ASSERT_NE(control, nullptr);
    rvSetTrans(control, transaction);
    RVHandle fixed = nullptr, dynamic = nullptr;
    EXPECT_EQ(rvCrosstabDef(control, &fixed), nullptr) << "there are no columns yet";
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 1);
    EXPECT_NE(rvCrosstabDef(control, &fixed), nullptr);
    EXPECT_NE(rvCrosstabDefDynamic(control, &dynamic), nullptr);

    run("INSERT INTO sale VALUES ('A', 2026, 3), ('B', 2026, 4)");
    auto data = [](RVHandle crosstab) {
        EXPECT_EQ(rvRetrieve(crosstab, nullptr, 0), 2);
        char16_t* text = rvDescribe(crosstab, u"rowvane.data");
        std::u16string rows = text;
        rvStgFree(crosstab, text);
        return rows;
    };
    EXPECT_EQ(data(fixed), u"A\t1\t2\r\nB\t\t");
    EXPECT_EQ(data(dynamic), u"A\t1\t2\t3\r\nB\t\t\t4");
    for (RVHandle made : {control, fixed, dynamic}) rvFree(made);
    rvTransactionFree(transaction);
    sqlite3_close(database);
    std::remove(path.c_str());
}
