#pragma once

#include <cstdint>
#include <string_view>

// The format of row streams, which writer and reader share.

namespace rowvane::row_stream {

inline constexpr std::string_view mark = "DAT";
inline constexpr int version = 105;
inline constexpr int firstWideVersion = 100;     // older versions store strings in a code page
inline constexpr int firstDecimalVersion = 105;  // older versions store decimals as strings

// Special values instead of a length.
inline constexpr std::uint32_t none = 0xFFFFFFFF, originalNull = 0xFFFFFFFE;

// Each row begins with an unused header.
inline constexpr std::uint32_t headWidth = 26, headType = 16;
inline constexpr std::size_t nameLength = 262, shortNameLength = 41;

enum Status : std::uint16_t {
    New = 0x8000,
    Modified = 0x4000,
    Deleted = 0x2000,
    KeyChanged = 0x1000,
    Updated = 0x0800
};

}  // namespace rowvane::row_stream
