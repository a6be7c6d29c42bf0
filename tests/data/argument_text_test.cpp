#include "data/retrieve/argument_text.h"

#include <gtest/gtest.h>

#include "core/attributes/value_text.h"
#include "platform/database/database.h"
#include "platform/settings.h"

using namespace rowvane;

namespace {

// Returns the argument as it is written into a statement, or "-" if the text is refused.
std::u16string read(RVColumnType type, bool list, std::u16string_view text) {
    const auto argument = rvArgumentFromText({u"a", type, list}, text);
    if (!argument) return u"-";
    std::u16string all;
    for (const auto& value : argument->values)
        all += (all.empty() ? u"" : u" ") + *sqlLiteral(cellValue(value), LargeNumbers::Plain);
    return all;
}

}  // namespace

TEST(ArgumentText, IsReadInIsoOrRegionalForm) {
    constexpr auto text = RVColumnType::Char, number = RVColumnType::Number, date = RVColumnType::Date;
    const struct {
        RVColumnType type;
        bool list;
        std::u16string_view given, usual, withComma;
    } cases[] = {
        {number, false, u"12345E-3", u"12.345", u"12.345"},
        {number, false, u"1.5", u"1.5", u"1.5"},
        {number, false, u"1.000", u"1", u"1000"},
        {number, false, u"1,5", u"-", u"1.5"},
        {number, false, u"9007199254740993", u"9007199254740993", u"9007199254740993"},
        {number, true, u"1 '-7234567890123456791'", u"1 -7234567890123456791", u"1 -7234567890123456791"},
        {number, true, u"1,2", u"1 2", u"1.2"},
        {date, false, u"2024-02-03", u"'2024-02-03'", u"'2024-02-03'"},
        {date, false, u"3/2/2024", u"'2024-03-02'", u"'2024-02-03'"},
        {date, true, u"2024-02-03,'2024-02-04'", u"'2024-02-03' '2024-02-04'", u"'2024-02-03' '2024-02-04'"},
        {text, true, u"North, 'New York','St John''s' ''", u"'North' 'New York' 'St John''s' ''",
         u"'North' 'New York' 'St John''s' ''"},
        {text, false, u"'a', b", u"'''a'', b'", u"'''a'', b'"},
    };
    for (const auto& [type, list, given, usual, withComma] : cases) {
        EXPECT_EQ(read(type, list, given), usual) << testing::PrintToString(given);
        settings().set(u"intl", u"sDecimal", u",");
        settings().set(u"intl", u"sThousand", u".");
        settings().set(u"intl", u"sShortDate", u"dd.mm.yyyy");
        EXPECT_EQ(read(type, list, given), withComma) << testing::PrintToString(given);
        settings().reset();
    }
}
