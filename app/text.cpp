#include "text.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <sstream>
#include <stdexcept>

#include "rowvane/rowvane.h"

using std::filesystem::path;

std::u16string toUtf16(const std::string& text, const std::string& name) {
    try {
        return path(text).u16string();
    } catch (const std::exception&) {
        throw std::runtime_error(name + ": This isn't valid UTF-8.");
    }
}
std::u16string toUtf16(const std::string& text) {
    return toUtf16(text, text);
}

std::string toUtf8(const char16_t* text) {
    std::u16string whole(text);
    const auto isFirstHalf = [](char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; };
    const auto isSecondHalf = [](char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; };
    for (std::size_t i = 0; i < whole.size(); ++i) {
        if (isFirstHalf(whole[i]) && i + 1 < whole.size() && isSecondHalf(whole[i + 1]))
            ++i;
        else if (isFirstHalf(whole[i]) || isSecondHalf(whole[i]))
            whole[i] = u'?';
    }
    return path(whole).string();
}

std::string toLower(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char sign) { return std::tolower(sign); });
    return text;
}

std::string propertyOf(RVHandle control, const std::string& request) {
    char16_t* answer = rvDescribe(control, toUtf16(request).c_str());
    std::string text = answer ? toUtf8(answer) : "";
    rvStgFree(control, answer);
    return text;
}

bool hasProperty(RVHandle control, const std::string& request) {
    const std::string value = propertyOf(control, request);
    return !value.empty() && value != "!" && value != "?";
}

std::string evaluated(RVHandle control, const std::string& expression) {
    std::string escaped;
    for (char sign : expression) {
        if (sign == '\'' || sign == '~') escaped += '~';
        escaped += sign;
    }
    return propertyOf(control, "evaluate('" + escaped + "', 1)");
}

std::string settingOf(RVHandle control, const std::string& key, const std::string& otherwise) {
    const char* const settings = std::getenv("ROWVANE_SETTINGS");
    std::string file;  // within a string of an expression, which is a string, too
    for (char sign : std::string_view(settings ? settings : ""))
        file += sign == '~' ? "~~~~" : sign == '\'' ? "~~'" : sign == '"' ? "~\"" : std::string(1, sign);
    return propertyOf(control, "evaluate(\"profilestring('" + file + "', 'intl', '" + key + "', '" +
                                   otherwise + "')\", 0)");
}

std::vector<std::string> namesIn(RVHandle control, const std::string& request) {
    std::vector<std::string> names;
    std::istringstream list(propertyOf(control, request));
    for (std::string name; std::getline(list, name, '\t');) names.push_back(name);
    return names;
}
