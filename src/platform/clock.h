#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "platform/values/datetime.h"

namespace rowvane {

// The clock for dates, timers and messages. It follows the system clock until it is set. Afterwards, it only
// changes when it is set or advanced.
class Clock {
 public:
    // Returns the local date and time.
    DateTime now() const;
    // Returns the milliseconds since a fixed time. The counter overflows after 32 bits.
    std::uint32_t ticks() const;

    void set(const DateTime& moment);
    void advance(std::chrono::milliseconds span);
    void followMachine() { fixed_.reset(); }

 private:
    using Moment = std::chrono::sys_time<std::chrono::microseconds>;
    Moment moment() const;

    std::optional<Moment> fixed_;
};

Clock& systemClock();

}  // namespace rowvane
