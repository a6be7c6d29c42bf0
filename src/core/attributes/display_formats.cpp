/*
 * Compiles display formats for a column type and keeps the results for each thread. The column
 * type is first reduced to a family, which selects both the compiler and the default format, and a
 * format that doesn't compile is replaced by that default. Results are found by family and format
 * text, and are dropped when the settings generation changes or too many have accumulated.
 */
#include "core/attributes/display_formats.h"

#include <optional>
#include <unordered_map>

#include "platform/settings.h"
#include "platform/text/text.h"
#include "platform/values/display_format.h"

namespace rowvane {

namespace {

// The value minus one is the index of the default format in compile(), so the order must match
// that table. The value is also the first character of a cache key.
enum class Family : char16_t { Number = 1, Text, DateTime, Date, Time };

Family familyOf(RVColumnType type) {
    switch (type) {
        case RVColumnType::Char:
        case RVColumnType::Timestamp:
            return Family::Text;
        case RVColumnType::DateTime:
            return Family::DateTime;
        case RVColumnType::Date:
            return Family::Date;
        case RVColumnType::Time:
            return Family::Time;
        default:
            return Family::Number;
    }
}

std::optional<std::u16string> compiledAs(Family family, std::u16string_view format) {
    return family == Family::Number ? shrFormatCompileNumber(format)
           : family == Family::Text ? shrFormatCompileString(format)
                                    : shrFormatCompileDateTime(format);
}

std::u16string compile(std::u16string_view format, Family family) {
    // The format "[general]" would only show the date, so times use their default format.
    const bool isGeneralTime = family == Family::Time && equalCaseBlind(format, u"[general]");
    if (auto own = isGeneralTime ? std::nullopt : compiledAs(family, format)) return *own;
    constexpr std::u16string_view defaults[] = {u"[GENERAL]", u"", u"[SHORTDATE] [TIME]", u"[SHORTDATE]",
                                                u"[TIME]"};
    // If the default doesn't compile either, the result is an empty string.
    return compiledAs(family, defaults[static_cast<int>(family) - 1]).value_or(u"");
}

}  // namespace

bool isDisplayFormat(std::u16string_view format, RVColumnType type) {
    return format.empty() || compiledAs(familyOf(type), format).has_value();
}

const std::u16string& rvDisplayFormatCompile(std::u16string_view format, RVColumnType type) {
    struct Cache {
        std::unordered_map<std::u16string, std::u16string> compiled;  // by family and format
        std::u16string key;
        // The last result, because consecutive values often have the same format.
        const std::u16string* last = nullptr;
        std::uint32_t generation = 0;
    };
    constexpr std::size_t mostFormats = 1000;  // expressions can create a new format for each row
    thread_local Cache cache;
    // The size is checked before the lookup, so the map can reach 1001 entries before the next
    // call empties it. `last` points into the map and must be reset together with it.
    if (cache.generation != settings().generation() || cache.compiled.size() > mostFormats) {
        cache.compiled.clear();
        cache.last = nullptr;
        cache.generation = settings().generation();
    }
    Family family = familyOf(type);
    // A hit compares the family and the text without building a new key. The key has at least one
    // character once `last` is set, so front() is valid here.
    if (cache.last && cache.key.front() == static_cast<char16_t>(family) &&
        std::u16string_view(cache.key).substr(1) == format)
        return *cache.last;
    cache.key.assign(1, static_cast<char16_t>(family)).append(format);
    auto found = cache.compiled.find(cache.key);
    if (found == cache.compiled.end())
        found = cache.compiled.emplace(cache.key, compile(format, family)).first;
    // Elements of an unordered_map keep their address when it grows, so `last` stays valid until
    // the map is cleared.
    return *(cache.last = &found->second);
}

}  // namespace rowvane
