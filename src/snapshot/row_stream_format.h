#pragma once

#include <cstdint>
#include <string_view>

// What writer and reader of rows agree on.

namespace rowvane::row_stream {

inline constexpr std::string_view mark = "DAT";
inline constexpr int version = 105;
inline constexpr int firstWideVersion = 100;     // older ones have texts in a code page
inline constexpr int firstDecimalVersion = 105;  // older ones have decimals as texts

// Lengths that are none.
inline constexpr std::uint32_t none = 0xFFFFFFFF, originalNull = 0xFFFFFFFE;

// Each row begins with a slot for its head, in which nothing stands.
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
