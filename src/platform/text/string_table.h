#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// The texts of the library, by name. A name is good wherever a number is asked for.
namespace text_id {
enum TextId : int {
#define STRING(name, number, text) name = number,
#include "platform/text/strings.def"
};
}  // namespace text_id

// The text with this number, none if there is no such text.
std::optional<std::u16string_view> loadString(int number);

// The same, with a text that tells the number in place of a missing one.
std::u16string stringOrNotice(int number);

}  // namespace rowvane
