#include "core/attributes/text_value.h"

#include <gtest/gtest.h>

#include "core/attributes/value_text.h"
#include "core/definition/describe.h"
#include "core/instance.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"
#include "tests/support/with_values.h"

using namespace rowvane;

TEST(TextValue, IsConvertedToTheTypeOfItsColumn) {
    using enum RVColumnType;
    struct Case {
        std::u16string_view text;
        RVColumnType type;
        bool fits;
        std::string_view value;
    };
    constexpr Case cases[] = {
        {u"1e3", Long, true, "1000"},
        {u"-12.9", Long, true, "-12"},
        {u"3000000000", Long, false, "2147483647"},
        {u"3000000000", ULong, true, "3000000000"},
        {u"-1", ULong, false, "0"},
        {u"1,234.5", Number, true, "1234.5"},
        {u"12 pieces", Number, false, "12"},
        {u"1e999", Number, false, "inf"},
        {u"1,234.567", Decimal, true, "1234.57"},
        {u"much", Decimal, false, ""},
        {u"2026-02-30", Date, false, ""},
        {u"2026-02-28", Date, true, "2026-02-28"},
        {u"four", Char, false, "four"},
    };
    for (const Case& c : cases) {
        const int length = c.type == Char ? 3 : 2;
        const TextValue read = valueOfText(c.text, c.type, length, NumberForm::Regional);
        std::u16string text;
        if (const double* number = std::get_if<double>(&read.value); number && *number > 1e300)
            text = u"inf";
        else
            rvValueToText(text, read.value, c.type);
        EXPECT_EQ(read.fits, c.fits) << toUtf8(c.text);
        EXPECT_EQ(toUtf8(text), c.value) << toUtf8(c.text);
    }
}

// Older versions saved large numbers with an exponent.
TEST(TextValue, OfSavedRowsIsReadBack) {
    for (const char16_t* type : {u"long", u"number"}) {
        auto report = compileReport(withValues({type}, uR"(
            release 10.5; rowvane(units=1) detail(height=20)
            table(column=(type={} name=id dbname="id"))
            data(1e+05, 100000, -7))"));
        const std::u16string rows = describeProperties(*report, u"rowvane.syntax.data");
        EXPECT_NE(rows.find(u"data( 100000, 100000, -7,)"), rows.npos) << toUtf8(rows);
    }
}
