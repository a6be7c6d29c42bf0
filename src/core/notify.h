#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

#include "rowvane/codes.h"
#include "rowvane/input_events.h"

namespace rowvane {

class RVGob;
class RVInstance;

// What the owner of a control is told. Its numbers are part of the interface for hosts.
enum class RVNotifyCode : std::uint16_t {
#define NOTIFICATION(code, name, word, bit) name = code,
#include "core/notifications.def"
};

template <typename T>
concept NumberOrEnum = std::integral<T> || std::is_enum_v<T>;

// A word that goes with an event: a number, a text, or an object, which is given by its name.
class NotifyWord {
 public:
    NotifyWord() = default;
    template <NumberOrEnum Number>
    NotifyWord(Number number) : number_(static_cast<std::intptr_t>(number)) {}
    template <std::convertible_to<std::u16string_view> Text>
    NotifyWord(const Text& text) : text_(text) {}
    NotifyWord(const RVGob*);  // 0 without an object, or for one without a name

    std::intptr_t value() const { return text_ ? reinterpret_cast<std::intptr_t>(text_->c_str()) : number_; }

 private:
    std::intptr_t number_ = 0;
    std::optional<std::u16string> text_;  // of its own: the owner may change whatever it came from
};
using NotifyWords = std::array<NotifyWord, 6>;

// Tells the owner, if it wants to know. Returns its answer; 0 without one. Throws InstanceGone when the owner
// destroyed the control.
std::int32_t notifyOwner(RVInstance&, RVNotifyCode, const NotifyWords& = {});
// Whether the owner wants to know: for senders that would have to prepare much.
bool ownerWants(const RVInstance&, RVNotifyCode);

}  // namespace rowvane
