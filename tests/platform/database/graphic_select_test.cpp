#include "platform/database/graphic_select.h"

#include <gtest/gtest.h>

#include "platform/text/text.h"
#include "tests/support/fake_database.h"

using namespace rowvane;

TEST(GraphicSelect, IsConvertedToSql) {
    FakeDatabase database;
    struct Case {
        const char16_t* query;
        const char16_t* sql;
    } cases[] = {
        {uR"=(QFSELECT(TABLE(NAME="orders") COLUMN(NAME="orders.id") COLUMN(NAME="order")
            COMPUTE(NAME="sum(price * ~"number~")")) ARG(NAME = "from" TYPE = number))=",
         uR"(SELECT orders.id, "order", sum(price * "number") FROM orders)"},
        {uR"(qfselect( distinct table(name='a') table(name='b') column(name='x')
            join(left='a.i' op='=' right='b.i') join(left='a.j' op='<>' right='b.j')
            where(exp1='x' op='>' exp2=':low')))",
         u"SELECT DISTINCT x FROM a, b WHERE a.i = b.i AND a.j <> b.j AND (x > :low)"},
        {u"QFSELECT(TABLE(NAME=\"t\")COLUMN(NAME=\"c1\") "
         u"WHERE(EXP1 = \"(((c1\" OP = \"=\" EXP2 = \"'abc')\"  LOGIC = \"and\")  "
         u"WHERE(EXP1 = \"(c2\" OP = \">\"  EXP2 = \"5))\" LOGIC = \"or\") "
         u"WHERE(EXP1 = \"((c3\" OP = \"like\" EXP2 = \"'x%')))\")  GROUP(NAME=\"c1\") "
         u"HAVING(EXP1=\"count(*)\" OP=\">\" EXP2=\"\x01\" LOGIC=\"and\"))",
         u"SELECT c1 FROM t WHERE (((c1 = 'abc') and (c2 > 5)) or ((c3 like 'x%'))) GROUP BY c1 "
         u"HAVING count(*) > \x01"},
        {uR"(QFSELECT(TABLE(NAME="t")COLUMN(NAME="~"my t~".~"first name~"")COLUMN(NAME="b"))
            ORDER(NAME = "my t.first name" ASC =  yes)  ORDER(NAME = "2" ASC =  no) )",
         uR"(SELECT "my t"."first name", b FROM t ORDER BY "my t"."first name" ASC, 2 DESC)"},
        {uR"(QFSELECT(COLUMN(NAME="a")TABLE(NAME="t")) UNION QFSELECT(COLUMN(NAME="b")TABLE(NAME="u")
            WHERE(EXP1="b" OP="in" NEST=(QFSELECT(COLUMN(NAME="c")TABLE(NAME="v")))))
            ORDER(NAME="a" ASC=yes))",
         u"SELECT a FROM t UNION SELECT b FROM u WHERE b in (SELECT c FROM v) ORDER BY a ASC"},
    };
    for (const Case& test : cases) {
        EXPECT_TRUE(isGraphicSelect(test.query));
        auto sql = shrQFSelectToSql(test.query, database);
        ASSERT_TRUE(sql) << toUtf8(sql.error().text);
        EXPECT_EQ(toUtf8(*sql), toUtf8(test.sql));
    }
}

TEST(GraphicSelect, ReportsThePositionOfAnError) {
    FakeDatabase database;
    EXPECT_EQ(shrQFSelectToSql(u"QFSELECT(TABLE(NAME=\"t\")\n COLUMN(NAME=))", database).error().text,
              u"Line 2  Column 14: incorrect syntax.");
    std::u16string deep;
    for (int i = 0; i < 100000; ++i) deep += u"QFSELECT(WHERE(NEST=";
    for (std::u16string_view query :
         {u"QFSELECT", u"QFSELECT()", u"QFSELECT(COLUMN(NAME=\"a", u"QFSELECT(COLUMN(NAME='a')) x"}) {
        EXPECT_FALSE(shrQFSelectToSql(query, database)) << toUtf8(query);
    }
    EXPECT_FALSE(shrQFSelectToSql(deep, database));
}
