#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// The texts of the library. Each name can be used as the number of its text.
namespace text_id {
enum TextId : int {
#define STRING(name, number, text) name = number,
#include "platform/text/strings.def"
};
}  // namespace text_id

// Returns the text with this number, or nullopt if there is none.
std::optional<std::u16string_view> loadString(int number);

// Returns the text with this number, or a message that says which number is missing.
std::u16string stringOrNotice(int number);

}  // namespace rowvane
