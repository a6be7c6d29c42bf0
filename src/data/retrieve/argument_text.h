#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "data/retrieve/retrieve_args.h"

namespace rowvane {

// Converts text to an argument of the declared type. Returns nothing if the text is invalid. Numbers and
// dates are read as in cells. Numbers with many digits become decimals, which keep all digits.
//
// The values of a list are separated by blanks or commas. Values that contain them are written in single
// quotes. A quote within a value is doubled.
std::optional<RVArgumentValue> rvArgumentFromText(const RVArgument&, std::u16string_view text);

// Converts one string for each argument that the definition declares. A missing string stands for null.
// Returns nothing if the number of strings differs or one is invalid, after showing a message.
std::optional<RetrieveArguments> rvRetrieveArgsFromTexts(
    RVInstance&, std::span<const std::optional<std::u16string>> texts);

}  // namespace rowvane
