#include "platform/draw/system_table.h"

#include <iterator>

#include "platform/draw/canvas.h"

namespace rowvane {

namespace {

thread_local bool screenAvailable = true;

}  // namespace

Color GetSysColor(int index) {
    // Red, green, blue.
    static constexpr std::uint32_t colors[] = {
        0xD4D0C8, 0x3A6EA5, 0x0A246A, 0x808080, 0xD4D0C8, 0xFFFFFF, 0x000000, 0x000000,
        0x000000, 0xFFFFFF, 0xD4D0C8, 0xD4D0C8, 0x808080, 0x0A246A, 0xFFFFFF, 0xD4D0C8,
        0x808080, 0x808080, 0x000000, 0xD4D0C8, 0xFFFFFF, 0x404040, 0xD4D0C8, 0x000000,
        0xFFFFE1, 0x000000, 0x000080, 0xA6CAF0, 0xC0C0C0, 0x0A246A, 0xD4D0C8,
    };
    return index >= 0 && index < int{std::size(colors)} ? colorOf(colors[index]) : 0;
}

const DeviceFacts* screenDevice() {
    static constexpr DeviceFacts screen;
    return screenAvailable ? &screen : nullptr;
}

void setScreenAvailable(bool available) {
    screenAvailable = available;
}

}  // namespace rowvane
