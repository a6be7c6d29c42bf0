/*
 * Turns a stored color, which combines flag bits with a value, into the color to paint with. The
 * named flags are tried first, then a plain color is returned without its flag bits, and what
 * remains is looked up by its number.
 */
#include "core/attributes/colors.h"

#include "platform/draw/system_table.h"

namespace rowvane {

namespace {

// Returns the colors with numbers above 127: links that are unvisited, active and visited.
Color rvSpecialColorToRGB(RVColor number) {
    switch (number) {
        case 128:
            return 0xFF0000;
        case 129:
            return 0x0000FF;
        case 130:
        case 131:
            return 0x800080;
        default:
            return 0xFFFFFF;
    }
}

}  // namespace

Color rvColorToRGB(RVColor color) {
    constexpr struct {
        RVColor flag;
        SystemColor system;
    } flags[] = {
        {windowColor, COLOR_WINDOW},         {workspaceColor, COLOR_APPWORKSPACE},
        {transparentColor, COLOR_WINDOW},    {buttonFaceColor, COLOR_BTNFACE},
        {windowTextColor, COLOR_WINDOWTEXT},
    };
    // The first matching entry wins, so these flags take precedence over systemColorFlag, and the
    // low bits are then ignored.
    for (auto& known : flags)
        if (color & known.flag) return GetSysColor(known.system);
    if (!(color & systemColorFlag)) return color & 0xFFFFFF;
    // A number up to 127 is passed to GetSysColor() as an index.
    RVColor number = color & 0xFFFF;
    return number <= 127 ? GetSysColor(static_cast<int>(number)) : rvSpecialColorToRGB(number);
}

}  // namespace rowvane
