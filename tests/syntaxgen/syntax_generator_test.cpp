#include "syntaxgen/syntax_generator.h"

#include "core/compile.h"
#include "core/describe.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "data/retrieve.h"
#include "platform/text/text.h"

using namespace rowvane;

namespace {

std::shared_ptr<Database> shop() {
    std::shared_ptr<Database> database = std::move(*connectDatabase({.database = u":memory:"}));
    for (const char16_t* statement : {u"CREATE TABLE orders (order_no INTEGER PRIMARY KEY, city VARCHAR(20), "
                                      u"amount DECIMAL(9, 2), day DATE)",
                                      u"CREATE TABLE cities (name TEXT PRIMARY KEY, country TEXT)",
                                      u"INSERT INTO orders VALUES (1, 'Rome', 12.5, '2026-01-02'), (2, "
                                      u"'Oslo', 7, NULL), (3, 'Rome', 1, NULL)",
                                      u"INSERT INTO cities VALUES ('Rome', 'Italy'), ('Oslo', 'Norway')"}) {
        auto cursor = database->openCursor();
        EXPECT_TRUE(cursor->prepare(statement) && cursor->execute());
    }
    return database;
}

}  // namespace

TEST(SyntaxGenerator, WritesDefinitionsThatRetrieveInEveryStyle) {
    auto database = shop();
    const struct {
        const char16_t* style;
        const char16_t* request;
        const char* answer;
    } cases[] = {
        {u"", u"rowvane.processing order_no_t.text order_no.key city.edit.limit", "0\nOrder No\nyes\n20"},
        {u"style(type=GRID left_margin=(40)) rowvane(units=1)", u"rowvane.processing order_no.x", "1\n40"},
        {u"style(type=form vertical_size=1) rowvane(rows_per_detail=2)", u"rowvane.rows_per_detail", "2"},
        {u"style(type=label) rowvane(label.columns=2 label.width=3000 label.height=1000 label.sheet=yes)",
         u"rowvane.units rowvane.label.columns", "2\n2"},
        {u"style(type=group) group(2 newpage) title(\"Orders\")", u"rowvane.bands city.band",
         "header\tdetail\tsummary\tfooter\theader.1\ttrailer.1\nheader.1"},
        {u"style(type=tree) group(2)", u"rowvane.processing city.band amount.band",
         "8\ntree.level.1\ndetail"},
        {u"style(type=gridtree) group(2)", u"rowvane.processing", "9"},
        {u"style(type=group)", u"rowvane.bands", "header\tdetail\tsummary\tfooter"},  // nothing to group by
        {u"style(type=group) group(9 2 1)", u"rowvane.table.sort", "city A, order_no A"},
        {u"style(type=gridtree) group(9)", u"rowvane.processing rowvane.bands",
         "1\nheader\tdetail\tsummary\tfooter"},
        {u"rowvane(rows_per_detail=2)", u"city_1.band city_2.id city_t_2.text", "detail\n2\nCity"},
        {u"style(type=label) rowvane(label.shape=star)", u"rowvane.label.shape", "roundrectangle"},
        {u"column(font.face=\"Liberation Sans\" font.height=-10 border=2)", u"city.font.height city.border",
         "-10\n2"},
    };
    for (const auto& [style, request, answer] : cases) {
        auto text = rvSyntaxFromSQL(database, u"SELECT order_no, city, amount, day FROM orders", {}, style);
        ASSERT_TRUE(text) << toUtf8(text.error().text);
        std::u16string error;
        auto report = rvCompile(*text, &error);
        ASSERT_NE(report, nullptr) << toUtf8(error) << toUtf8(*text);
        report->noUserPrompt = true;
        report->table->transaction.bound = database;
        EXPECT_EQ(rvTableRetrieve(*report), 3) << toUtf8(style);
        EXPECT_EQ(toUtf8(rvDescribe(*report, request)), answer) << toUtf8(style);
    }
}

TEST(SyntaxGenerator, WritesBackOnlyRowsThatCanBeToldApart) {
    auto database = shop();
    const struct {
        const char16_t* select;
        const char* columns;
        const char* updateTable;
    } cases[] = {
        {u"SELECT city, order_no AS number FROM orders WHERE city = :town", "city\tnumber", "orders"},
        {u"SELECT city FROM orders WHERE city = :town", "city", "?"},
        {u"SELECT order_no, amount * 2 FROM orders WHERE city = :town", "order_no\tcompute_0002", "?"},
        {u"SELECT o.city, c.name, c.name FROM orders o JOIN cities c ON c.name = o.city AND c.name = :town",
         "orders_city\tcities_name\tcities_name_1", "?"},
    };
    for (const auto& [select, columns, updateTable] : cases) {
        auto text = rvSyntaxFromSQL(database, select, {{u"town", RVColumnType::Char}}, u"");
        ASSERT_TRUE(text) << toUtf8(text.error().text);
        auto report = rvCompile(*text);
        ASSERT_NE(report, nullptr) << toUtf8(*text);
        EXPECT_EQ(toUtf8(rvDescribe(*report, u"rowvane.table.columns rowvane.table.updatetable")),
                  std::string(columns) + "\n" + updateTable);
    }
}

TEST(SyntaxGenerator, KnowsNumbersWithoutRows) {
    auto text = rvSyntaxFromSQL(shop(),
                                u"SELECT amount * 2 AS twice, sum(amount) AS total, city || '*' AS star "
                                u"FROM orders WHERE city = 'Bonn'",
                                {}, u"");
    ASSERT_TRUE(text) << toUtf8(text.error().text);
    auto report = rvCompile(*text);
    ASSERT_NE(report, nullptr);
    EXPECT_EQ(toUtf8(rvDescribe(*report, u"twice.coltype total.coltype star.coltype")),
              "number\nnumber\nchar(255)");
}

TEST(SyntaxGenerator, NamesTheTablesOfAJoinOverTheirColumns) {
    auto text = rvSyntaxFromSQL(
        shop(), u"SELECT orders.city, cities.name FROM orders JOIN cities ON cities.name = orders.city", {},
        u"");
    ASSERT_TRUE(text) << toUtf8(text.error().text);
    auto report = rvCompile(*text);
    ASSERT_NE(report, nullptr);
    EXPECT_EQ(toUtf8(rvDescribe(*report, u"cities_name_t.text")), "\"Cities\r\nName\"");
}

TEST(SyntaxGenerator, TellsWhatIsWrong) {
    auto database = shop();
    const struct {
        const char16_t* select;
        const char16_t* style;
        const char* reason;
    } cases[] = {
        {u"", u"", "Empty string is not a valid SQL Select."},
        {u"SELECT 1", u"style(type=round)", "Style string 'style(type=round)' is not valid."},
        {u"SELECT 1", u"rowvane(units=5)", "Style string 'rowvane(units=5)' is not valid."},
        {u"SELECT 1", u"rowvane(rows_per_detail=2000000000)",
         "Style string 'rowvane(rows_per_detail=2000000000)' is not valid."},
        {u"SELECT x FROM nowhere", u"", "no such table: nowhere\n\nSELECT x FROM nowhere"},
        {u"SELECT city FROM orders WHERE city = :town", u"",
         "Arguments for select are invalid or incomplete."},
    };
    for (const auto& [select, style, reason] : cases) {
        auto text = rvSyntaxFromSQL(database, select, {}, style);
        ASSERT_FALSE(text);
        EXPECT_EQ(toUtf8(text.error().text), reason);
    }
}
