#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace rowvane {

// The regional settings of the user, from the "intl" section.
struct Regional {
    enum class DateOrder { MonthDayYear, DayMonthYear, YearMonthDay };

    char16_t decimalMark = u'.';
    char16_t thousandMark = u',';  // 0 if groups aren't separated
    std::u16string shortDate;      // a date format, "m/d/yy"
    std::u16string longDate;       // a date format, "mmmm d, yyyy"
    std::u16string dateSeparator;
    std::u16string timeSeparator;
    DateOrder dateOrder = DateOrder::MonthDayYear;
    bool metric = false;
    int currencyDigits = 2;
    int currencyPosition = 0;          // 0 $1, 1 1$, 2 $ 1, 3 1 $
    int negativeCurrencyPosition = 0;  // 0 ($1), 1 -$1, …
    std::u16string currencySymbol;
    // The names begin with January and Sunday.
    std::array<std::u16string, 12> months, shortMonths;
    std::array<std::u16string, 7> days, shortDays;
    int paperSize = 1;  // default for reports; the codes are in platform/print/papers.h
};

// All settings that the library reads from its environment: sections with entries, regional formats, and the
// code page. All entries have fixed defaults, so that results are the same on every computer. The user can
// change them in a settings file, whose path is in the environment variable ROWVANE_SETTINGS.
class Settings {
 public:
    Settings();

    // Sections and keys aren't case-sensitive.
    std::u16string text(std::u16string_view section, std::u16string_view key,
                        std::u16string_view fallback = {}) const;
    int number(std::u16string_view section, std::u16string_view key, int fallback) const;
    // YES, TRUE and 1 are true, in any case.
    bool flag(std::u16string_view section, std::u16string_view key, bool fallback) const;

    void set(std::u16string_view section, std::u16string_view key, std::u16string_view value);
    // Restores the defaults.
    void reset();

    const Regional& regional() const { return regional_; }
    // Changes with each modification. Code that caches data derived from the settings compares it.
    std::uint32_t generation() const { return generation_; }

    // The code page of text in older files: the entry codePage of "intl".
    int codePage() const { return codePage_; }

 private:
    void decodeRegional();

    std::map<std::u16string, std::u16string> values_;  // by "section\nkey" in lowercase
    Regional regional_;
    int codePage_ = 0;
    std::uint32_t generation_ = 0;
};

Settings& settings();

// Returns true if an environment variable contains a whole number other than 0 with at most 9 characters.
bool environmentSwitch(const char* name);

}  // namespace rowvane
