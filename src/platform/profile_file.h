#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace rowvane {

// An entry of a settings file, in which lines with "key=value" follow a line with "[section]". Names aren't
// case-sensitive, lines that start with ";" are comments, and quotes around a value are removed.
struct ProfileEntry {
    std::u16string_view section, key, value;
};
void forEachProfileEntry(std::u16string_view text, const std::function<void(const ProfileEntry&)>& visit);

// Returns a value from a settings file, or the fallback if the value doesn't exist, or if the file can't be
// read.
std::u16string profileText(std::u16string_view path, std::u16string_view section, std::u16string_view key,
                           std::u16string_view fallback);

// Returns the whole number at the start of a value, or 0 if it has none.
std::int32_t profileNumber(std::u16string_view path, std::u16string_view section, std::u16string_view key,
                           std::int32_t fallback);

}  // namespace rowvane
