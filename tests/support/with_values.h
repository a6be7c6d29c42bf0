#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

// Replaces each {} in a definition with the next value.
template <typename Char>
std::basic_string<Char> withValues(
    std::initializer_list<std::type_identity_t<std::basic_string_view<Char>>> values,
    const Char* definition) {
    constexpr Char gap[] = {'{', '}', 0};
    std::basic_string_view<Char> rest = definition;
    std::basic_string<Char> text;
    for (const std::basic_string_view<Char> value : values) {
        const auto place = rest.find(gap);
        text.append(rest.substr(0, place)).append(value);
        rest.remove_prefix(place + 2);
    }
    return text.append(rest);
}
