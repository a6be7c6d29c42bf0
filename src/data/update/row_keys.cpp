#include "data/update/row_keys.h"

#include <algorithm>
#include <functional>
#include <string>
#include <utility>

#include "core/attributes/text_value.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Returns the same hash for all values that a database may treat as equal. Times are ignored, because a
// database may store them less exactly.
std::size_t roughHash(const CellValue& value) {
    return std::visit(
        [](const auto& content) -> std::size_t {
            using Content = std::decay_t<decltype(content)>;
            if constexpr (std::is_same_v<Content, std::monostate>) {
                return 0;
            } else if constexpr (std::is_same_v<Content, std::u16string_view>) {
                std::u16string text = toLower(content);
                while (text.ends_with(u' ')) text.pop_back();
                return std::hash<std::u16string>()(text);
            } else if constexpr (std::is_same_v<Content, DateTime>) {
                return content.hasDate()
                           ? static_cast<std::size_t>(content.year * 400 + content.month * 32 + content.day)
                           : 1;
            } else if constexpr (std::is_same_v<Content, Decimal>) {
                return std::hash<double>()(toDouble(content));
            } else {
                return std::hash<double>()(static_cast<double>(content));
            }
        },
        value);
}

std::size_t roughHash(std::span<const CellValue> key) {
    std::size_t hash = 0;
    for (const CellValue& value : key) hash = hash * 31 + roughHash(value);
    return hash;
}

}  // namespace

void RowKeys::add(std::vector<CellValue> key, std::size_t row) {
    const std::size_t hash = roughHash(key);
    entries_.emplace(hash, Entry{std::move(key), row});
}

std::optional<std::size_t> RowKeys::find(std::span<const CellValue> key) const {
    const auto [first, last] = entries_.equal_range(roughHash(key));
    for (auto entry = first; entry != last; ++entry)
        if (std::ranges::equal(entry->second.key, key, sameValue)) return entry->second.row;
    if (first == last || std::next(first) != last) return std::nullopt;
    return first->second.row;
}

}  // namespace rowvane
