#include "platform/settings.h"

#include <gtest/gtest.h>

using namespace rowvane;

TEST(Settings, ReturnDefaultsUntilSetAndAfterReset) {
    Settings store;
    EXPECT_EQ(store.regional().shortDate, u"m/d/yy");
    store.set(u"INTL", u"sdecimal", u",");
    EXPECT_EQ(store.text(u"intl", u"sDecimal"), u",");
    EXPECT_EQ(store.regional().decimalMark, u',');
    store.reset();
    EXPECT_EQ(store.regional().decimalMark, u'.');
}

TEST(Settings, ContainNamesOfMonthsAndDays) {
    Settings store;
    EXPECT_EQ(store.regional().shortMonths[4] + store.regional().days[6], u"MaySaturday");
    store.set(u"intl", u"sDays", u"Sonntag, Montag, Dienstag,Mittwoch,Donnerstag,Freitag,Samstag");
    EXPECT_EQ(store.regional().days[1] + store.regional().shortDays[6], u"MontagSam");
    store.set(u"intl", u"sShortDays", u"So,Mo,Di,Mi,Do,Fr,Sa");
    EXPECT_EQ(store.regional().shortDays[6], u"Sa");
    for (const char16_t* wrong : {u"Januar,Februar", u"1,2,3,4,5,6,7,8,9,10,11,12,13", u",,,,,,,,,,,"}) {
        store.set(u"intl", u"sMonths", wrong);
        EXPECT_EQ(store.regional().months[11], u"December");
    }
}

TEST(Settings, ReadNumbersAndFlagsLeniently) {
    Settings store;
    store.set(u"a", u"n", u"-12x");
    store.set(u"a", u"big", u"99999999999");
    store.set(u"a", u"f", u"True");
    EXPECT_EQ(store.number(u"a", u"n", 0), -12);
    EXPECT_EQ(store.number(u"a", u"big", 0), 2147483647);
    EXPECT_EQ(store.number(u"a", u"absent", 7), 7);
    EXPECT_TRUE(store.flag(u"A", u"F", false));
    EXPECT_FALSE(store.flag(u"a", u"n", true));
    store.set(u"a", u"f", u"");
    EXPECT_FALSE(store.flag(u"a", u"f", true));
    EXPECT_TRUE(store.flag(u"a", u"absent", true));
}
