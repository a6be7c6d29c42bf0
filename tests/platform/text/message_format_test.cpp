#include "platform/text/message_format.h"

#include <gtest/gtest.h>

#include "platform/text/string_table.h"

using namespace rowvane;

TEST(FormatText, FillsPlaceholders) {
    EXPECT_EQ(formatText(u"%d %ld %i %u %lu", {-1, 70000, 3, 4u, -1}), u"-1 70000 3 4 4294967295");
    EXPECT_EQ(formatText(u"%4.4d-%2.2d-%6.6ld|%04d|%-4d|%+d", {7, 12, 45, -7, 7, 7}),
              u"0007-12-000045|-007|7   |+7");
    EXPECT_EQ(formatText(u"%x %X %c %s %5s|%.2s", {255, 255, u'z', u"text", u"ab", u"abc"}),
              u"ff FF z text    ab|ab");
    EXPECT_EQ(formatText(u"100%% %q % %d", {}), u"100% %q % %d");
    EXPECT_EQ(formatText(u"%s %d", {12, u"not a number"}), u"12 not a number");
    EXPECT_EQ(formatText(u"%d", {INT64_MIN}), u"-9223372036854775808");
}

TEST(Messages, ComeFromTheStringTable) {
    EXPECT_EQ(rvMessageFormat(text_id::IncorrectSyntax, {3, 70000}),
              u"Line 3  Column 70000: incorrect syntax.");
    EXPECT_EQ(rvMessageFormat(999), u"Message 999 not in resource file.");
    EXPECT_EQ(rvMessageFormat(text_id::OutOfMemory), std::nullopt);
    EXPECT_EQ(rvMessageFormat(text_id::SelectError, {nullptr}), u"Select Error: ");
    EXPECT_EQ(loadString(2), std::nullopt);
    EXPECT_EQ(loadString(5438), u"Print (*.prn)\t*.prn\t");
}
