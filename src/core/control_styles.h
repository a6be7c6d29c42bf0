#pragma once

#include <cstdint>

namespace rowvane {

// The window styles that only controls have.
inline constexpr std::uint32_t controlCanSplit = 0x1;     // the window can be split into two panes
inline constexpr std::uint32_t controlScrollsLive = 0x2;  // scrolls while the user drags the thumb
// Shows no row focus indicator, and the mouse selects no rows.
inline constexpr std::uint32_t controlIsPassive = 0x4;
inline constexpr std::uint32_t controlIsDropDown = 0x10;  // shows the list of a column of another control
inline constexpr std::uint32_t controlIgnoresMouse = 0x40;
// The window text is the name of the report to load.
inline constexpr std::uint32_t controlLoadsFromText = 0x80;
// The preview has no rulers, outline and margins.
inline constexpr std::uint32_t controlShowsPlainPages = 0x100;
inline constexpr std::uint32_t controlIsDataStore = 0x400;

}  // namespace rowvane
