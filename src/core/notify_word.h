#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

namespace rowvane {

class RVGob;

template <typename T>
concept NumberOrEnum = std::integral<T> || std::is_enum_v<T>;

// A parameter of an event: a number, a string, or an object, which is passed as its name.
class NotifyWord {
 public:
    NotifyWord() = default;
    template <NumberOrEnum Number>
    NotifyWord(Number number) : number_(static_cast<std::intptr_t>(number)) {}
    template <std::convertible_to<std::u16string_view> Text>
    NotifyWord(const Text& text) : text_(text) {}
    NotifyWord(const RVGob*);  // 0 if there is no object or if it has no name

    std::intptr_t value() const { return text_ ? reinterpret_cast<std::intptr_t>(text_->c_str()) : number_; }

 private:
    std::intptr_t number_ = 0;
    std::optional<std::u16string> text_;  // a copy, because the event handler can change the original
};
using NotifyWords = std::array<NotifyWord, 6>;

}  // namespace rowvane
