#include "graph/model/graph_value.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <tuple>
#include <type_traits>

#include "core/compare.h"
#include "core/types.h"
#include "platform/values/date_steps.h"

namespace rowvane {

namespace {

template <typename T>
int order(const T& a, const T& b) {
    return a < b ? -1 : b < a ? 1 : 0;
}

int compareMoments(const DateTime& a, const DateTime& b) {
    if (a.hasDate() && b.hasDate())
        if (int difference = order(std::tuple(a.year, a.month, a.day), std::tuple(b.year, b.month, b.day)))
            return difference;
    if (!a.hasTime() || !b.hasTime()) return 0;
    return order(std::tuple(a.hour, a.minute, a.second, a.microsecond),
                 std::tuple(b.hour, b.minute, b.second, b.microsecond));
}

std::int64_t floorDivide(std::int64_t value, std::int64_t by) {
    return value / by - (value % by < 0);
}

}  // namespace

BGRValue::BGRValue(double number) {
    if (std::isfinite(number) && !rowvane::isNull(number)) content_ = number;
}

BGRValue::BGRValue(const DateTime& moment) {
    if (!moment.isNull()) content_ = moment;
}

BGRValue::BGRValue(const CellValue& cell) {
    auto take = [this]<typename T>(const T& value) {
        if constexpr (std::is_same_v<T, std::u16string_view>)
            content_ = std::u16string(value);
        else if constexpr (std::is_same_v<T, Decimal>)
            *this = BGRValue(toDouble(value));
        else if constexpr (std::is_same_v<T, DateTime>)
            *this = BGRValue(value);
        else if constexpr (std::is_arithmetic_v<T>)
            *this = BGRValue(static_cast<double>(value));
    };
    std::visit(take, cell);
}

CellValue BGRValue::cell() const {
    if (text()) return std::u16string_view(*text());
    if (number()) return *number();
    if (moment()) return *moment();
    return {};
}

BGRDataType BGRValue::dataType() const {
    if (text()) return BGRDataType::String;
    if (number()) return BGRDataType::Number;
    const DateTime* value = moment();
    if (!value) return BGRDataType::None;
    return !value->hasDate()  ? BGRDataType::Time
           : value->hasTime() ? BGRDataType::DateTime
                              : BGRDataType::Date;
}

int BGRValue::compare(const BGRValue& other) const {
    if (moment() && other.moment()) return compareMoments(*moment(), *other.moment());
    if (number() && other.number()) return rvCompareDouble(*number(), *other.number());
    if (text() && other.text()) return order(*text(), *other.text());
    return isNull() && other.isNull() ? 0 : -1;
}

std::size_t BGRValue::hash() const {
    if (text()) return std::hash<std::u16string_view>()(*text());
    if (number()) return std::hash<double>()(nearestDecimal(*number()));
    const DateTime* value = moment();
    if (!value) return 0;
    std::size_t hash = 0;
    if (value->hasDate()) hash = std::size_t(value->year) * 372 + value->month * 31 + value->day;
    if (value->hasTime())
        hash = (hash * 86400 + (value->hour * 60 + value->minute) * 60 + value->second) * 1'000'000 +
               value->microsecond;
    return hash;
}

bool addTo(DateTime& moment, BGRRoundToUnit unit, std::int64_t count) {
    switch (unit) {
        case BGRRoundToUnit::Years:
            return addTo(moment, BGRRoundToUnit::Months, count * 12);
        case BGRRoundToUnit::Months: {
            const DateTime later = addMonths(moment, count);
            if (!later.hasDate()) return false;
            moment = later;
            return true;
        }
        case BGRRoundToUnit::Days: {
            const DateTime later = moment.hasDate() ? shrDateAddDays(moment, count) : DateTime();
            if (!later.hasDate()) return false;
            moment = later;
            return true;
        }
        case BGRRoundToUnit::Hours:
            count *= 60;
            [[fallthrough]];
        case BGRRoundToUnit::Minutes:
            count *= 60;
            [[fallthrough]];
        case BGRRoundToUnit::Seconds:
            count *= 1'000'000;
            [[fallthrough]];
        case BGRRoundToUnit::Microseconds: {
            constexpr std::int64_t second = 1'000'000, day = 86400 * second;
            constexpr std::int64_t mostHours = 128;
            if (!moment.hasTime()) moment.hour = moment.minute = moment.second = 0, moment.microsecond = 0;
            std::int64_t time = ((moment.hour * 60 + moment.minute) * 60 + moment.second) * second +
                                moment.microsecond + count;
            DateTime later = moment;
            if (moment.hasDate()) {
                const std::int64_t days = floorDivide(time, day);
                if (days != 0) later = shrDateAddDays(moment, days);
                if (!later.hasDate()) return false;
                time -= days * day;
            }
            if (time < 0 || time >= (mostHours + 1) * 3600 * second) return false;
            later.microsecond = static_cast<std::uint32_t>(time % second);
            time /= second;
            later.second = static_cast<std::uint8_t>(time % 60);
            later.minute = static_cast<std::uint8_t>(time / 60 % 60);
            later.hour = static_cast<std::uint8_t>(time / 3600);
            moment = later;
            return true;
        }
        default:
            return false;
    }
}

}  // namespace rowvane
