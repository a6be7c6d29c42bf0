#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace rowvane {

// The user's regional forms, decoded from the "intl" section of the settings.
struct Regional {
    enum class DateOrder { MonthDayYear, DayMonthYear, YearMonthDay };

    char16_t decimalMark = u'.';
    char16_t thousandMark = u',';  // 0: none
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
    // From January and from Sunday.
    std::array<std::u16string, 12> months, shortMonths;
    std::array<std::u16string, 7> days, shortDays;
    int paperSize = 1;  // of reports that name none, as platform/print/papers.h has it
};

// All that the library reads from its surroundings: profile sections, regional forms, code page. Every entry
// has a fixed default, so that results are the same on every machine until the user's settings file, which
// the environment variable ROWVANE_SETTINGS names, or a test says otherwise.
class Settings {
 public:
    Settings();

    // Section and key are found in any case.
    std::u16string text(std::u16string_view section, std::u16string_view key,
                        std::u16string_view fallback = {}) const;
    int number(std::u16string_view section, std::u16string_view key, int fallback) const;
    // True for YES, TRUE and 1 in any case.
    bool flag(std::u16string_view section, std::u16string_view key, bool fallback) const;

    void set(std::u16string_view section, std::u16string_view key, std::u16string_view value);
    // Back to the defaults.
    void reset();

    const Regional& regional() const { return regional_; }
    // Raised by every change: whoever keeps something derived from the settings compares it.
    std::uint32_t generation() const { return generation_; }

    // Of texts in older files: the entry codePage of "intl".
    int codePage() const { return codePage_; }

 private:
    void decodeRegional();

    std::map<std::u16string, std::u16string> values_;  // "section\nkey", lower case
    Regional regional_;
    int codePage_ = 0;
    std::uint32_t generation_ = 0;
};

Settings& settings();

// Whether an environment variable holds a whole number other than 0, of at most 9 characters.
bool environmentSwitch(const char* name);

}  // namespace rowvane
