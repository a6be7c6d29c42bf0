#include "select_report.h"

#include <algorithm>
#include <cctype>
#include <string_view>

namespace {

// Returns true if the string ends with "in (", so that a list of values follows.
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

// Skips string literals, quoted names, comments, and PostgreSQL's "::".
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
