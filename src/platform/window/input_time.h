#pragma once

#include <cstdint>
#include <optional>

namespace rowvane {

// When people do what follows, in milliseconds from any start, as their desktop says: it may have waited for
// the program. None: now. messageTime() has it.
void setInputTime(std::optional<std::uint32_t>);
bool isInputTimeKnown();

}  // namespace rowvane
