#include "platform/profile_file.h"

#include <optional>

#include "platform/files.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

std::u16string_view takeLine(std::u16string_view& text) {
    std::size_t end = text.find_first_of(u"\r\n");
    std::u16string_view line = text.substr(0, end);
    text.remove_prefix(end == std::u16string_view::npos ? text.size() : end + 1);
    return trimSpace(line);
}

std::u16string_view withoutQuotes(std::u16string_view value) {
    bool quoted = value.size() > 1 && (value[0] == u'"' || value[0] == u'\'') && value.back() == value[0];
    return quoted ? value.substr(1, value.size() - 2) : value;
}

std::optional<std::u16string> findValue(std::u16string_view path, std::u16string_view section,
                                        std::u16string_view key) {
    const std::optional<std::string> file = shrFileFind(toUtf8(path));
    Result<std::string> bytes = readFile(file.value_or(std::string()));
    if (!bytes) return std::nullopt;
    std::optional<std::u16string> found;
    forEachProfileEntry(decodeText(*bytes), [&](const ProfileEntry& entry) {
        if (!found && equalCaseBlind(entry.section, trimSpace(section)) &&
            equalCaseBlind(entry.key, trimSpace(key)))
            found = entry.value;
    });
    return found;
}

}  // namespace

void forEachProfileEntry(std::u16string_view text, const std::function<void(const ProfileEntry&)>& visit) {
    std::u16string_view section;
    while (!text.empty()) {
        const std::u16string_view line = takeLine(text);
        if (line.starts_with(u'[')) {
            section = trimSpace(line.substr(1, line.find(u']') - 1));
            continue;
        }
        const std::size_t equals = line.find(u'=');
        if (line.starts_with(u';') || equals == line.npos) continue;
        visit(
            {section, trimSpace(line.substr(0, equals)), withoutQuotes(trimSpace(line.substr(equals + 1)))});
    }
}

std::u16string profileText(std::u16string_view path, std::u16string_view section, std::u16string_view key,
                           std::u16string_view fallback) {
    return findValue(path, section, key).value_or(std::u16string(fallback));
}

std::int32_t profileNumber(std::u16string_view path, std::u16string_view section, std::u16string_view key,
                           std::int32_t fallback) {
    auto value = findValue(path, section, key);
    return value ? textToLong(*value) : fallback;
}

}  // namespace rowvane
