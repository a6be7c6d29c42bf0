/*
 * Turns color values that carry system color flags into the colors Windows currently uses, and
 * hands out the repeating default colors.
 */
#include "graph/model/appearance.h"

#include "platform/draw/system_table.h"

namespace rowvane {

RVColor resolveColor(RVColor color) {
    struct Flag {
        RVColor bit;
        int index;
    };
    static constexpr Flag flags[] = {
        {0x80000000, COLOR_BACKGROUND},       {windowTextColor, COLOR_WINDOWTEXT},
        {workspaceColor, COLOR_APPWORKSPACE}, {windowColor, COLOR_WINDOW},
        {buttonFaceColor, COLOR_BTNFACE},
    };
    const RVColor kept = color & 0xFF000000;
    // The first matching entry wins, so the order of the table decides if several flags are set.
    for (const Flag& flag : flags)
        if (color & flag.bit) return kept | GetSysColor(flag.index);
    if (color & systemColorFlag) return kept | GetSysColor(static_cast<std::int16_t>(color));
    return color;
}

RVColor defaultSeriesColor(int number) {
    static constexpr RVColor palette[] = {0x808080, 0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF,
                                          0xFFFF00, 0xFF00FF, 0x000080, 0x008000, 0x800000,
                                          0x008080, 0x808000, 0x800080, 0xC000C0};
    // Number 14 gives index 0, and 15 gives index 1 again, like number 1.
    return number < 0 ? 0 : palette[static_cast<std::size_t>(number) % std::size(palette)];
}

}  // namespace rowvane
