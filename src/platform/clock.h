#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "platform/values/datetime.h"

namespace rowvane {

// The one source of time for dates, timers and messages. It follows the machine's clock until somebody sets
// it; from then on it only moves when told to.
class Clock {
 public:
    // Local date and time.
    DateTime now() const;
    // Milliseconds since some fixed moment; wraps like a 32-bit counter.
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
