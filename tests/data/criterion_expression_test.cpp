#include "data/query/criterion_expression.h"

#include <gtest/gtest.h>

#include "platform/text/text.h"

using namespace rowvane;

static std::string written(std::u16string_view typed) {
    const auto meaning = [](std::u16string_view name) -> std::optional<std::u16string> {
        if (name == u"price") return u"\"unit price\"";
        return name == u"a.b" || name == u":least" ? std::optional(std::u16string(name)) : std::nullopt;
    };
    return toUtf8(criterionExpression(typed, meaning).value_or(u"refused"));
}

TEST(CriterionExpression, IsWrittenInNormalizedForm) {
    const std::pair<const char16_t*, const char*> cases[] = {
        {u"12.5", "12.5"},
        {u"-5", "-5"},
        {u"1e+3 * .5", "1e+3 * .5"},
        {u"-Round( ABS(price-1)/2,1 )", "-round( abs(\"unit price\"-1)/2,1 )"},
        {u"round(price, -2) + 12345678901234567890.12345678901234",
         "round(\"unit price\", -2) + 12345678901234567890.12345678901234"},
        {u"a.b * 2 > :least", "a.b * 2 > :least"},
        {u"1 OR 2 is  NOT\nnull", "1 or 2 is not null"},
        {u"5 not between 1 and price", "5 not between 1 and \"unit price\""},
        {u"case price when 1 then 2 when 3 then 4 else 5 end + 1",
         "case \"unit price\" when 1 then 2 when 3 then 4 else 5 end + 1"},
        // The normalized text must not contain a comment or another operator.
        {u"5--5", "5- -5"},
        {u"5>-price", "5> -\"unit price\""},
    };
    for (const auto& [typed, sql] : cases) EXPECT_EQ(written(typed), sql);
}

TEST(CriterionExpression, RefusesEverythingButSimpleCalculations) {
    for (const std::u16string_view typed : {u"",
                                            u" ",
                                            u"5 6",
                                            u"(5",
                                            u"5)",
                                            u"()",
                                            u"5,6",
                                            u"5 +",
                                            u"* 5",
                                            u"2fa",
                                            u"0x1F",
                                            u"1_000",
                                            u"5.a",
                                            u"1.2.3",
                                            u"5; 6",
                                            u"5 -- 6'",
                                            u"5 /* 6 */",
                                            u"5 # 6",
                                            u"5 /*! + 1 */",
                                            u"'5'",
                                            u"\"price\"",
                                            u"`price`",
                                            u"[price]",
                                            u"E'\\'5'",
                                            u"$$5$$",
                                            u"$a$5$a$",
                                            u"q'(5)'",
                                            u"\\5",
                                            u"5\\",
                                            u"?",
                                            u"@a",
                                            u"@@version",
                                            u":secret",
                                            u": least",
                                            u"::least",
                                            u"5::text",
                                            u"5 || 6",
                                            u"5 -> 6",
                                            u"5 => 6",
                                            u"5 <=> 6",
                                            u"5 != 6",
                                            u"5 ^ 6",
                                            u"~5",
                                            u"5 & 6",
                                            u"user",
                                            u"current_user",
                                            u"secret",
                                            u"true",
                                            u"price.x",
                                            u"abs",
                                            u"abs()",
                                            u"abs(5",
                                            u"abs(5) 6",
                                            u"a.abs(5)",
                                            u"abs.a(5)",
                                            u"price(5)",
                                            u"sleep(5)",
                                            u"select(5)",
                                            u"(select 5)",
                                            u"5 in (6)",
                                            u"exists (5)",
                                            u"5 like 6",
                                            u"5 union select 6",
                                            u"case end",
                                            u"case 5 end",
                                            u"case when 5 then",
                                            u"5 is",
                                            u"not",
                                            u"5 not 6",
                                            u"{5}",
                                            u"5\u00A05",
                                            u"\uFF15",
                                            u"\u0665",
                                            u"5 \uFF1D 5",
                                            u"\uFF07",
                                            u"\u2019",
                                            u"\1",
                                            u"\x7F"})
        EXPECT_EQ(written(typed), "refused") << toUtf8(typed);
    EXPECT_EQ(written(std::u16string_view(u"5\0", 2)), "refused");
    // PostgreSQL computes as many digits as an expression asks for.
    for (const std::u16string_view slow :
         {u"round(price, 2000)", u"round(price, 0 + 2000)", u"round(price, price)", u"1e65000", u"1e-65000",
          u"0e-16000", u"1e99999999999999999999"})
        EXPECT_EQ(written(slow), "refused") << toUtf8(slow);
    EXPECT_EQ(written(u"0." + std::u16string(2000, u'0')), "refused");
    // Expressions that are nested too deeply or too long are refused, too.
    const std::u16string many(100000, u'(');
    EXPECT_EQ(written(many + u'5' + std::u16string(many.size(), u')')), "refused");
    std::u16string sum = u"5";
    for (int i = 0; i < 200; ++i) sum += u"+5";
    EXPECT_EQ(written(sum), "refused");
}
