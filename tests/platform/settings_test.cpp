#include "platform/settings.h"

#include <gtest/gtest.h>

using namespace rowvane;

TEST(Settings, AnswerDefaultsUntilSetAndAfterReset) {
    Settings store;
    EXPECT_EQ(store.regional().shortDate, u"m/d/yy");
    store.set(u"INTL", u"sdecimal", u",");
    EXPECT_EQ(store.text(u"intl", u"sDecimal"), u",");
    EXPECT_EQ(store.regional().decimalMark, u',');
    store.reset();
    EXPECT_EQ(store.regional().decimalMark, u'.');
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
