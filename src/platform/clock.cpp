#include "platform/clock.h"

#include <ctime>

namespace rowvane {

using namespace std::chrono;

Clock::Moment Clock::moment() const {
    if (fixed_) return *fixed_;
    auto now = time_point_cast<microseconds>(system_clock::now());
    std::time_t seconds = system_clock::to_time_t(now);
    std::tm local{};
    localtime_r(&seconds, &local);
    return now + std::chrono::seconds(local.tm_gmtoff);
}

DateTime Clock::now() const {
    Moment local = moment();
    auto date = floor<days>(local);
    year_month_day calendar(date);
    hh_mm_ss time(local - date);
    DateTime result;
    result.year = static_cast<std::int16_t>(static_cast<int>(calendar.year()) - 1900);
    result.month = static_cast<std::uint8_t>(static_cast<unsigned>(calendar.month()) - 1);
    result.day = static_cast<std::uint8_t>(static_cast<unsigned>(calendar.day()));
    result.hour = static_cast<std::uint8_t>(time.hours().count());
    result.minute = static_cast<std::uint8_t>(time.minutes().count());
    result.second = static_cast<std::uint8_t>(time.seconds().count());
    result.microsecond = static_cast<std::uint32_t>(time.subseconds().count());
    return result;
}

std::uint32_t Clock::ticks() const {
    auto span = fixed_ ? duration_cast<milliseconds>(fixed_->time_since_epoch())
                       : duration_cast<milliseconds>(steady_clock::now().time_since_epoch());
    return static_cast<std::uint32_t>(span.count());
}

void Clock::set(const DateTime& moment) {
    year_month_day calendar(year(moment.year + 1900), month(moment.month + 1u), day(moment.day));
    fixed_ = Moment(sys_days(calendar)) + hours(moment.hour) + minutes(moment.minute) +
             seconds(moment.second) + microseconds(moment.microsecond);
}

void Clock::advance(milliseconds span) {
    fixed_ = moment() + span;
}

Clock& systemClock() {
    static Clock clock;
    return clock;
}

}  // namespace rowvane
