#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "graph/model/graph_codes.h"
#include "platform/values/cell_value.h"

namespace rowvane {

// One datum of a graph: a category, the value of a point, a bound of an axis. It may be missing.
class BGRValue {
 public:
    BGRValue() = default;
    explicit BGRValue(std::u16string text) : content_(std::move(text)) {}
    // Null, infinity and what isn't a number are no value; neither is a date without day and time.
    explicit BGRValue(double number);
    explicit BGRValue(const DateTime& moment);
    explicit BGRValue(const CellValue&);

    // The text is lent.
    CellValue cell() const;

    bool isNull() const { return std::holds_alternative<std::monostate>(content_); }
    // Of a moment it follows from the parts that it has; None when there is no value.
    BGRDataType dataType() const;

    // Null when it is something else.
    const double* number() const { return std::get_if<double>(&content_); }
    const std::u16string* text() const { return std::get_if<std::u16string>(&content_); }
    const DateTime* moment() const { return std::get_if<DateTime>(&content_); }
    // What sums take: texts and moments count as their place.
    double numberOr(int place) const { return number() ? *number() : isNull() ? 0 : place; }

    // Below, equal or above as -1, 0 and 1; values of different types are below each other. Moments are
    // compared in the parts that both have.
    int compare(const BGRValue&) const;
    // Equal values have equal ones.
    std::size_t hash() const;

 private:
    std::variant<std::monostate, std::u16string, double, DateTime> content_;
};

constexpr bool isMoment(BGRDataType type) {
    return type == BGRDataType::DateTime || type == BGRDataType::Date || type == BGRDataType::Time;
}

// Moves a moment by so many years, months, …; nothing for another unit. The day stays within its month. A
// time without a date may grow up to 128 hours; false when it would grow further, and nothing changes then.
bool addTo(DateTime&, BGRRoundToUnit, std::int64_t count);

}  // namespace rowvane
