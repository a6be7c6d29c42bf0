#pragma once

#include <algorithm>
#include <span>
#include <string_view>

#include "core/rows/table_source.h"
#include "platform/text/text.h"

namespace rowvane {

// The name of a type in the "table" statement.
struct TypeWord {
    const char16_t* word;
    RVColumnType type;
};

inline const TypeWord* findType(std::span<const TypeWord> types, std::u16string_view word) {
    const auto found =
        std::ranges::find_if(types, [&](const TypeWord& known) { return equalCaseBlind(known.word, word); });
    return found == types.end() ? nullptr : &*found;
}
// Returns the name of a type. If it has several, returns the first one.
inline std::u16string_view typeWord(std::span<const TypeWord> types, RVColumnType type) {
    const auto found = std::ranges::find(types, type, &TypeWord::type);
    return found == types.end() ? u"" : found->word;
}

}  // namespace rowvane
