#pragma once

#include <cstdint>

namespace rowvane {

// A date, a time or both, in the form in which it is stored and handed to hosts. A date value lacks the time
// part, a time value the date part, a null value both.
struct RVDateTime {
    static constexpr std::int16_t noDate = -32767;  // 0x8001
    static constexpr std::uint8_t noTime = 255;

    std::uint32_t microsecond = 0;
    std::int16_t year = noDate;  // less 1900
    std::uint8_t month = 0;      // January is 0
    std::uint8_t day = 0;
    std::uint8_t hour = noTime;
    std::uint8_t minute = 0;
    std::uint8_t second = 0;
    std::uint8_t reserved = 0;

    bool hasDate() const { return year != noDate; }
    bool hasTime() const { return hour != noTime; }
    bool isNull() const { return !hasDate() && !hasTime(); }
};
static_assert(sizeof(RVDateTime) == 12);

}  // namespace rowvane
