#include "platform/draw/system_table.h"

#include <gtest/gtest.h>

#include "platform/draw/canvas.h"

namespace rowvane {
namespace {

TEST(SystemTable, ReturnsColorsWithRedInTheLowestByte) {
    EXPECT_EQ(GetSysColor(COLOR_HIGHLIGHT), 0xA86D2Fu);
    EXPECT_EQ(GetSysColor(COLOR_INFOBK), 0xE8FFFFu);
    EXPECT_EQ(GetSysColor(30), 0xF2F2F2u);
    EXPECT_EQ(GetSysColor(31), 0u);
    EXPECT_EQ(GetSysColor(-1), 0u);
}

}  // namespace
}  // namespace rowvane
