#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace rowvane {

// A settings file has lines "key=value" under "[section]"; names count in any case, lines that start with ";"
// are remarks, and quotes around a value fall away.
struct ProfileEntry {
    std::u16string_view section, key, value;
};
void forEachProfileEntry(std::u16string_view text, const std::function<void(const ProfileEntry&)>& visit);

// A value from such a file. The fallback stands in for a value, section or file that isn't there or can't be
// read.
std::u16string profileText(std::u16string_view path, std::u16string_view section, std::u16string_view key,
                           std::u16string_view fallback);

// The whole number at the start of such a value, 0 if there is none.
std::int32_t profileNumber(std::u16string_view path, std::u16string_view section, std::u16string_view key,
                           std::int32_t fallback);

}  // namespace rowvane
