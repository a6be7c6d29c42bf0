#include "generated/style_settings.h"

#include <regex>

#include "text.h"

std::map<std::string, std::string> settingsOf(const std::string& style) {
    // Matches the beginning of a statement, a setting, or a string on its own.
    static const std::regex word(
        R"re(([\w.]+)\s*\(|([\w.]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|\(?([^\s()]+))|("(?:~.|[^"~])*"|'(?:~.|[^'~])*'))re");
    std::map<std::string, std::string> settings;
    std::string statement;
    for (std::sregex_iterator found(style.begin(), style.end(), word), end; found != end; ++found) {
        const std::smatch& match = *found;
        if (match[1].matched) statement = toLower(match[1]) + ".";
        if (match[2].matched)
            settings[statement + toLower(match[2])] =
                toLower(match[3].str() + match[4].str() + match[5].str());
        else if (match[6].matched && statement == "title.")
            settings["title"] = match[6];
    }
    return settings;
}
