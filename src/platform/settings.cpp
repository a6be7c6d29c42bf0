#include "platform/settings.h"

#include <algorithm>
#include <cstdlib>

#include "platform/files.h"
#include "platform/profile_file.h"
#include "platform/text/text.h"
#include "platform/values/datetime.h"

namespace rowvane {

namespace {

struct Default {
    const char16_t* section;
    const char16_t* key;
    const char16_t* value;
};

constexpr Default defaults[] = {
    {u"intl", u"sDecimal", u"."},
    {u"intl", u"sThousand", u","},
    {u"intl", u"sShortDate", u"m/d/yy"},
    {u"intl", u"sLongDate", u"mmmm d, yyyy"},
    {u"intl", u"sDate", u"/"},
    {u"intl", u"sTime", u":"},
    {u"intl", u"iDate", u"0"},
    {u"intl", u"iMeasure", u"1"},
    {u"intl", u"iCurrDigits", u"2"},
    {u"intl", u"iCurrency", u"0"},
    {u"intl", u"sCurrency", u"$"},
    {u"intl", u"codePage", u"1252"},
    {u"intl", u"iNegCurr", u"0"},
    {u"intl", u"iPaperSize", u"1"},
    {u"devices", u"Rowvane PDF", u"rowvane,PDF:"},
    {u"windows", u"device", u"Rowvane PDF"},
    {u"VodoDuvod Behavior", u"HTMLGenOnKeyPress", u"YES"},
    {u"VodoDuvod Behavior", u"HTMLThinBorder", u"FALSE"},
    {u"VodoDuvod Behavior", u"HTMLEnhancedGrid", u"FALSE"},
    {u"VodoDuvod Behavior", u"HTMLClipText", u"FALSE"},
    {u"VodoDuvod Behavior", u"XMLWebErrors", u"FALSE"},
    {u"Row Vane", u"RTL_NoAlignment", u"NO"},
};

// Reads a list such as "Januar, Februar, …". If the number of names is wrong, the previous names are kept.
template <std::size_t count>
void readNames(std::array<std::u16string, count>& names, std::u16string_view list) {
    std::array<std::u16string, count> read;
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t end = list.find(u',');
        read[i] = trimSpace(list.substr(0, end));
        if (read[i].empty() || (end == list.npos) != (i + 1 == count)) return;
        list.remove_prefix(std::min(end, list.size() - 1) + 1);
    }
    names = std::move(read);
}

// Returns the first three letters of each name. If other names begin with them, uses more: "juin" and "juil"
// in French.
template <std::size_t count>
std::array<std::u16string, count> abbreviate(const std::array<std::u16string, count>& names) {
    std::array<std::u16string, count> abbreviations;
    for (std::size_t i = 0; i < count; ++i) {
        const std::u16string_view name = names[i];
        std::size_t length = std::min<std::size_t>(3, name.size());
        const auto isAmbiguous = [&](std::u16string_view other) {
            return !equalCaseBlind(other, name) && startsWithCaseBlind(other, name.substr(0, length));
        };
        while (length < name.size() && std::ranges::any_of(names, isAmbiguous)) ++length;
        abbreviations[i] = name.substr(0, length);
    }
    return abbreviations;
}

std::u16string entryName(std::u16string_view section, std::u16string_view key) {
    std::u16string name(section);
    name += u'\n';
    name += key;
    makeLower(name);
    return name;
}

// Returns the defaults with the changes of the user's settings file. The file is read as UTF-8, because the
// code page is one of the settings.
Settings settingsOfUser() {
    Settings own;
    const char* path = std::getenv("ROWVANE_SETTINGS");
    Result<std::string> content = readFile(path ? path : "");
    if (!content) return own;
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    const std::size_t start = content->starts_with(byteOrderMark) ? byteOrderMark.size() : 0;
    forEachProfileEntry(fromUtf8(content->substr(start)),
                        [&](const ProfileEntry& entry) { own.set(entry.section, entry.key, entry.value); });
    return own;
}

}  // namespace

Settings::Settings() {
    reset();
}

std::u16string Settings::text(std::u16string_view section, std::u16string_view key,
                              std::u16string_view fallback) const {
    auto found = values_.find(entryName(section, key));
    return found == values_.end() ? std::u16string(fallback) : found->second;
}

int Settings::number(std::u16string_view section, std::u16string_view key, int fallback) const {
    auto found = values_.find(entryName(section, key));
    return found == values_.end() ? fallback : textToLong(found->second);
}

bool Settings::flag(std::u16string_view section, std::u16string_view key, bool fallback) const {
    auto found = values_.find(entryName(section, key));
    if (found == values_.end()) return fallback;
    const std::u16string& value = found->second;
    return equalCaseBlind(value, u"yes") || equalCaseBlind(value, u"true") || value == u"1";
}

void Settings::set(std::u16string_view section, std::u16string_view key, std::u16string_view value) {
    values_[entryName(section, key)] = value;
    decodeRegional();
    ++generation_;
}

void Settings::reset() {
    values_.clear();
    for (const Default& entry : defaults) values_[entryName(entry.section, entry.key)] = entry.value;
    decodeRegional();
    ++generation_;
}

void Settings::decodeRegional() {
    auto mark = [this](const char16_t* key, char16_t none) {
        std::u16string value = text(u"intl", key);
        return value.empty() ? none : value[0];
    };
    codePage_ = number(u"intl", u"codePage", 1252);
    regional_.decimalMark = mark(u"sDecimal", u'.');
    regional_.thousandMark = mark(u"sThousand", 0);
    regional_.shortDate = text(u"intl", u"sShortDate");
    regional_.longDate = text(u"intl", u"sLongDate");
    regional_.dateSeparator = text(u"intl", u"sDate");
    regional_.timeSeparator = text(u"intl", u"sTime");
    regional_.dateOrder = static_cast<Regional::DateOrder>(std::clamp(number(u"intl", u"iDate", 0), 0, 2));
    regional_.metric = number(u"intl", u"iMeasure", 1) == 0;
    regional_.currencyDigits = std::clamp(number(u"intl", u"iCurrDigits", 2), 0, 9);
    regional_.currencyPosition = std::clamp(number(u"intl", u"iCurrency", 0), 0, 3);
    regional_.negativeCurrencyPosition = std::clamp(number(u"intl", u"iNegCurr", 0), 0, 15);
    regional_.currencySymbol = text(u"intl", u"sCurrency");
    regional_.paperSize = number(u"intl", u"iPaperSize", 1);
    for (int month = 0; month < 12; ++month)
        regional_.months[static_cast<std::size_t>(month)] = monthName(month + 1);
    for (int day = 0; day < 7; ++day) regional_.days[static_cast<std::size_t>(day)] = shrDayName(day);
    readNames(regional_.months, text(u"intl", u"sMonths"));
    readNames(regional_.days, text(u"intl", u"sDays"));
    regional_.shortMonths = abbreviate(regional_.months);
    regional_.shortDays = abbreviate(regional_.days);
    readNames(regional_.shortMonths, text(u"intl", u"sShortMonths"));
    readNames(regional_.shortDays, text(u"intl", u"sShortDays"));
}

Settings& settings() {
    static Settings store = settingsOfUser();
    return store;
}

bool environmentSwitch(const char* name) {
    const char* value = std::getenv(name);
    return value && std::string_view(value).size() <= 9 && textToLong(fromUtf8(value)) != 0;
}

}  // namespace rowvane
