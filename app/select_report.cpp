#include "select_report.h"

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <string_view>

namespace {

// Whether a text ends with "in (", so that a list of values follows.
bool expectsList(std::u16string_view text) {
    const auto endsWith = [&](std::u16string_view end) {
        text = text.substr(0, text.find_last_not_of(u" \t\r\n") + 1);
        if (text.size() < end.size()) return false;
        for (std::size_t i = 0; i < end.size(); ++i)
            if ((text[text.size() - end.size() + i] | 32) != (end[i] | 32)) return false;
        text.remove_suffix(end.size());
        return true;
    };
    return endsWith(u"(") && endsWith(u"in") && !text.empty() &&
           std::u16string_view(u" \t\r\n)\"").find(text.back()) != text.npos;
}

}  // namespace

// Texts, names in quotes and comments hold none, and "::" is a type.
std::vector<SelectArgument> argumentsOf(const std::u16string& select) {
    const auto isNameSign = [](char16_t sign) {
        return sign > 127 || sign == u'_' || std::isalnum(static_cast<unsigned char>(sign));
    };
    std::vector<SelectArgument> arguments;
    for (std::size_t i = 0; i < select.size(); ++i) {
        const std::u16string two = select.substr(i, 2);
        if (select[i] == u'\'' || select[i] == u'"') {
            i = std::min(select.find(select[i], i + 1), select.size());
        } else if (two == u"--" || two == u"/*") {
            i = std::min(select.find(two == u"--" ? u"\n" : u"*/", i + 2), select.size());
        } else if (two == u"::") {
            ++i;
        } else if (select[i] == u':') {
            std::size_t end = i + 1;
            while (end < select.size() && isNameSign(select[end])) ++end;
            const std::u16string name = select.substr(i + 1, end - i - 1);
            if (!name.empty() && std::ranges::find(arguments, name, &SelectArgument::name) == arguments.end())
                arguments.push_back({name, expectsList(std::u16string_view(select).substr(0, i))});
        }
    }
    return arguments;
}

std::string paperFor(int width) {
    // In the units of written definitions, of which a pixel of paper has so many.
    constexpr double across = 110 / 24.0, down = 4;
    constexpr int widthOfA4 = 794, widthOfLandscapeLetter = 1056, least = 24, usual = 76;
    const bool isWide = width > widthOfA4 - 2 * least;
    const int side = std::clamp(((isWide ? widthOfLandscapeLetter : widthOfA4) - width) / 2, least, usual);
    std::string properties = isWide ? " rowvane.print.orientation=1" : "";
    for (const char* name : {"left", "right"})
        properties += std::string(" rowvane.print.margin.") + name + "=" +
                      std::to_string(static_cast<int>(side * across));
    for (const char* name : {"top", "bottom"})
        properties += std::string(" rowvane.print.margin.") + name + "=" +
                      std::to_string(static_cast<int>(usual * down));
    return properties;
}

std::string decimalsOf(const std::string& amount) {
    std::string decimals = std::to_string(endlessDecimals);
    for (int count = 6; count >= 2; --count) {
        const std::string shifted = amount + " * 1" + std::string(static_cast<std::size_t>(count), '0');
        // Sums of doubles are off by a little.
        decimals = "if(abs(" + shifted + " - round(" + shifted + ", 0)) < 0.0001, " + std::to_string(count) +
                   ", " + decimals + ")";
    }
    return "if(" + amount + " = truncate(" + amount + ", 0), 0, " + decimals + ")";
}

std::string formatForAmounts(double largest, int decimals) {
    constexpr std::size_t room = 10;
    if (largest < 1) return "";
    const std::size_t digits = std::to_string(static_cast<std::int64_t>(std::min(largest, 1e15))).size();
    const std::size_t length = digits + 1 + static_cast<std::size_t>(decimals);
    if (length > room) return "";
    const bool hasRoomForCommas = length + (digits - 1) / 3 <= room;
    return (hasRoomForCommas ? "#,##0." : "0.") + std::string(static_cast<std::size_t>(decimals), '0');
}
