#include "platform/draw/system_table.h"

#include <gtest/gtest.h>

#include "platform/draw/canvas.h"

namespace rowvane {
namespace {

TEST(SystemTable, AnswersColorsWithRedInTheLowestByte) {
    EXPECT_EQ(GetSysColor(COLOR_HIGHLIGHT), 0xA86D2Fu);
    EXPECT_EQ(GetSysColor(COLOR_INFOBK), 0xE8FFFFu);
    EXPECT_EQ(GetSysColor(30), 0xF2F2F2u);
    EXPECT_EQ(GetSysColor(31), 0u);
    EXPECT_EQ(GetSysColor(-1), 0u);
}

TEST(SystemTable, TellsWhenThereIsNoScreen) {
    ASSERT_NE(screenDevice(), nullptr);
    EXPECT_EQ(screenDevice()->dotsPerInchX, 96);
    setScreenAvailable(false);
    EXPECT_EQ(screenDevice(), nullptr);
    setScreenAvailable(true);
    EXPECT_NE(screenDevice(), nullptr);
}

}  // namespace
}  // namespace rowvane
