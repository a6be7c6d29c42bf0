#include "platform/values/datetime_text.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "platform/settings.h"
#include "platform/text/text.h"
#include "tests/support/source_folder.h"

using namespace rowvane;

namespace {

std::string reread(std::u16string_view text, DateTimeKind kind,
                   DateTime parse(std::u16string_view, DateTimeKind)) {
    DateTime value = parse(text, kind);
    if (value.isNull()) return "null";
    EXPECT_EQ(value.hasDate(), kind != DateTimeKind::Time);
    EXPECT_EQ(value.hasTime(), kind != DateTimeKind::Date);
    std::u16string written = shrDateTimeToText(value, kind);
    // The written text can be read with all settings.
    EXPECT_EQ(shrDateTimeToText(shrDateTimeParse(written, kind), kind), written);
    return toUtf8(written);
}

}  // namespace

TEST(DateTimeText, ReadsTypedDatesAndTimes) {
    constexpr auto both = DateTimeKind::DateTime, date = DateTimeKind::Date, time = DateTimeKind::Time;
    struct Case {
        std::u16string_view text;
        DateTimeKind kind;
        const char* result;
    } cases[] = {
        {u"01/02/03", date, "2003-01-02"},
        {u"1-2-50", date, "1950-01-02"},
        {u"1999-12-31", date, "1999-12-31"},
        {u"July 4, 2003", date, "2003-07-04"},
        {u"jan. 5 1999", date, "1999-01-05"},
        {u"2/31/2001", date, "null"},
        {u"2/29/1900", date, "null"},
        {u"2/29/2000", date, "2000-02-29"},
        {u"00/00/0000", date, "null"},
        {u"1/2", date, "null"},
        {u"1//2/03", date, "null"},
        {u"1/2/003", date, "null"},
        {u"1/2/03 10:00", date, "null"},
        {u"Juli 4, 2003", date, "null"},
        {u"", date, "null"},
        {u"7/4/03", both, "2003-07-04 00:00:00:000000"},
        {u"7/4/03 10:20 pm", both, "2003-07-04 22:20:00:000000"},
        {u"7/4/03 22:20", both, "2003-07-04 22:20:00:000000"},
        {u"7/4 22:20", both, "null"},
        {u"July 4 22:20", both, "null"},
        {u"10:20", both, "null"},
        {u"10:20:30.5", time, "10:20:30:500000"},
        {u"12:30 AM", time, "00:30:00:000000"},
        {u"12 pm", time, "12:00:00:000000"},
        {u"0:00 am", time, "null"},
        {u"13 pm", time, "null"},
        {u"13 am", time, "null"},
        {u"1 pm pm", time, "null"},
        {u"1 pm 5", time, "null"},
        {u"pm", time, "null"},
        {u"24:00", time, "null"},
        {u"10:60", time, "null"},
        {u"10:20:30.1234567", time, "null"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(reread(c.text, c.kind, shrDateTimeParse), c.result) << toUtf8(c.text);
}

TEST(DateTimeText, FollowsTheRegionalOrder) {
    settings().set(u"intl", u"sShortDate", u"dd.MM.yyyy");
    EXPECT_EQ(reread(u"1.2.2003", DateTimeKind::Date, shrDateTimeParse), "2003-02-01");
    EXPECT_EQ(reread(u"1 February 03", DateTimeKind::Date, shrDateTimeParse), "2003-02-01");
    EXPECT_EQ(reread(u"2003-02-01", DateTimeKind::Date, shrDateTimeParse), "2003-02-01");
    settings().set(u"intl", u"sTime", u".");
    EXPECT_EQ(reread(u"12.5.14 14.15", DateTimeKind::DateTime, shrDateTimeParse),
              "2014-05-12 14:15:00:000000");
    EXPECT_EQ(reread(u"12.5. 14.15", DateTimeKind::DateTime, shrDateTimeParse), "null");
    settings().reset();
}

TEST(DateTimeText, ReadsStandardFormats) {
    EXPECT_EQ(reread(u"20030704", DateTimeKind::Date, parseDateTime), "2003-07-04");
    EXPECT_EQ(reread(u"2003-07-04T10:30:00.25", DateTimeKind::DateTime, parseDateTime),
              "2003-07-04 10:30:00:250000");
    EXPECT_EQ(reread(u"20030732", DateTimeKind::Date, parseDateTime), "null");
    EXPECT_EQ(reread(u"2003070", DateTimeKind::Date, parseDateTime), "null");
}

TEST(DateTimeText, IsReadAsOneDateOrRefused) {
    std::ifstream table(sourceFolder() + "/tests/platform/values/typed_days.txt");
    int count = 0;
    for (std::string line; std::getline(table, line);) {
        if (line.starts_with('#')) continue;
        std::istringstream row(line);
        std::string order, text, day;
        std::getline(row, order, ';') && std::getline(row >> std::ws, text, ';') && row >> day;
        settings().set(u"intl", u"sShortDate", fromUtf8(order));
        const DateTime read = parseDateTime(fromUtf8(text), DateTimeKind::Date);
        EXPECT_EQ(toUtf8(shrDateTimeToText(read, DateTimeKind::Date)), day) << line;
        ++count;
    }
    EXPECT_GT(count, 0);
    settings().reset();
}
