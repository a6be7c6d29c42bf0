#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "graph/model/graph_codes.h"
#include "platform/values/cell_value.h"

namespace rowvane {

// A category, the value of a point, or the bound of an axis. It can be null.
class BGRValue {
 public:
    BGRValue() = default;
    explicit BGRValue(std::u16string text) : content_(std::move(text)) {}
    // Null, infinite and invalid numbers result in a null value, and so does a date and time without any
    // part.
    explicit BGRValue(double number);
    explicit BGRValue(const DateTime& moment);
    explicit BGRValue(const CellValue&);

    // The returned string is a view of this value.
    CellValue cell() const;

    bool isNull() const { return std::holds_alternative<std::monostate>(content_); }
    // Returns None if the value is null. The type of a date or time depends on the parts that it has.
    BGRDataType dataType() const;

    // These functions return null if the value has another type.
    const double* number() const { return std::get_if<double>(&content_); }
    const std::u16string* text() const { return std::get_if<std::u16string>(&content_); }
    const DateTime* moment() const { return std::get_if<DateTime>(&content_); }
    // Returns the number for sums. Strings, dates and times are replaced with their position.
    double numberOr(int place) const { return number() ? *number() : isNull() ? 0 : place; }

    // Returns -1, 0 or 1 if this value is less, equal or greater. Values of different types are always
    // "less". Dates and times are compared by the parts that both have.
    int compare(const BGRValue&) const;
    // Equal values of the same type have the same hash.
    std::size_t hash() const;

 private:
    std::variant<std::monostate, std::u16string, double, DateTime> content_;
};

constexpr bool isMoment(BGRDataType type) {
    return type == BGRDataType::DateTime || type == BGRDataType::Date || type == BGRDataType::Time;
}

// Adds a number of years, months, … to a date or time. The day is limited to the length of the month. A time
// without a date can be up to 128 hours long. Returns false if the result is outside the valid range, or for
// any other unit.
bool addTo(DateTime&, BGRRoundToUnit, std::int64_t count);

}  // namespace rowvane
