#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "data/retrieve/retrieve_args.h"

namespace rowvane {

// One argument from a text, read as its type asks; none when it doesn't read. Numbers and days are read as in
// cells; long numbers become decimals, which keep all digits. The values of a list stand between blanks or
// commas; single quotes keep both in a value, and two of them stand there for one.
std::optional<RVArgumentValue> rvArgumentFromText(const RVArgument&, std::u16string_view text);

// The arguments of a retrieve from texts, one for each that the definition declares; no text is a null. None
// when there are more or fewer texts than arguments, or one doesn't read; the user is told.
std::optional<RetrieveArguments> rvRetrieveArgsFromTexts(RVInstance&,
                                                         std::span<const std::optional<std::u16string>> texts);

}  // namespace rowvane
