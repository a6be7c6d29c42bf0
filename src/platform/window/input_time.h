#pragma once

#include <cstdint>
#include <optional>

namespace rowvane {

// Sets the time of the following input in milliseconds, with any starting point, as reported by the desktop.
// It can be earlier than now if the program was busy. Without a value, the current time is used.
// messageTime() returns this time.
void setInputTime(std::optional<std::uint32_t>);
bool isInputTimeKnown();

}  // namespace rowvane
