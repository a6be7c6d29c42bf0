#include "platform/draw/system_table.h"

#include <iterator>

#include "platform/draw/canvas.h"

namespace rowvane {

Color GetSysColor(int index) {
    // In the form 0xRRGGBB.
    static constexpr std::uint32_t colors[] = {
        0xF2F2F2, 0x4A6A8A, 0x2F6DA8, 0xA0A0A0, 0xF2F2F2, 0xFFFFFF, 0x808080, 0x000000,
        0x000000, 0xFFFFFF, 0xD8D8D8, 0xE8E8E8, 0x9A9A9A, 0x2F6DA8, 0xFFFFFF, 0xF2F2F2,
        0x949494, 0x7A7A7A, 0x000000, 0xF2F2F2, 0xFFFFFF, 0x6E6E6E, 0xE4E4E4, 0x000000,
        0xFFFFE8, 0x000000, 0x1F5FA0, 0xA8C4E0, 0xD0D0D0, 0x2F6DA8, 0xF2F2F2,
    };
    return index >= 0 && index < int{std::size(colors)} ? colorOf(colors[index]) : 0;
}

}  // namespace rowvane
