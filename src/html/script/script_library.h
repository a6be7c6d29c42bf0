#pragma once

#include <cstdint>
#include <string_view>

namespace rowvane {

// The scripts in this folder, as the build puts them into the library. They are plain ASCII.
enum class ScriptPart : std::uint8_t { Common, Date, Number, String };
std::string_view scriptText(ScriptPart);

}  // namespace rowvane
