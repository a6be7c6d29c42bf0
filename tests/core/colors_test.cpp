#include "core/attributes/colors.h"

#include <gtest/gtest.h>

#include "platform/draw/system_table.h"

using namespace rowvane;

TEST(Colors, FlagsSelectSystemColors) {
    const struct {
        RVColor stored;
        Color painted;
    } cases[] = {
        {0x123456, 0x123456},
        {windowColor | 0x00FF00, GetSysColor(COLOR_WINDOW)},
        {transparentColor, GetSysColor(COLOR_WINDOW)},
        {windowTextColor, GetSysColor(COLOR_WINDOWTEXT)},
        {systemColorFlag | 13, GetSysColor(COLOR_HIGHLIGHT)},
        {systemColorFlag | 129, 0x0000FF},
        {systemColorFlag | 500, 0xFFFFFF},
    };
    for (auto& c : cases) EXPECT_EQ(rvColorToRGB(c.stored), c.painted) << std::hex << c.stored;
}
