#pragma once

#include <cstdint>

namespace rowvane {

// What a control's window style asks for, beside the styles that all windows have.
inline constexpr std::uint32_t controlCanSplit = 0x1;     // into two panes
inline constexpr std::uint32_t controlScrollsLive = 0x2;  // while the thumb is dragged
inline constexpr std::uint32_t controlIsPassive = 0x4;    // no row focus indicator, no rows selected by mouse
inline constexpr std::uint32_t controlIsDropDown = 0x10;  // the list of a column in another control
inline constexpr std::uint32_t controlIgnoresMouse = 0x40;
inline constexpr std::uint32_t controlLoadsFromText = 0x80;     // the window's text names its report
inline constexpr std::uint32_t controlShowsPlainPages = 0x100;  // without rulers, outline and margins
inline constexpr std::uint32_t controlIsDataStore = 0x400;

}  // namespace rowvane
