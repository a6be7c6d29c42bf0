#pragma once

#include <cstdint>

#include "platform/values/datetime.h"

namespace rowvane {

class EditMask;

// Keeps the day and the time. If the month is too short for the day, returns its last day. Returns null if
// the value has no date, or if the result is outside the valid years.
DateTime addMonths(const DateTime& value, std::int64_t count);

// Increases and decreases a date or time in a field with spin buttons. If the mask doesn't show the day, the
// steps are the smallest part that it shows: a hidden part would change without the user's knowledge.
class DateStepper {
 public:
    // Returns the value after `count` steps, or the same value if the result is outside the valid years.
    DateTime step(const EditMask&, const DateTime& value, std::int64_t count);

 private:
    DateTime stepMonths(const DateTime& value, std::int64_t count);

    // After two steps by a month, January 30 becomes March 30, although the first step leads to the last day
    // of February.
    DateTime previous_;  // the result of the last step by months
    int day_ = 0;        // the day before the first of these steps, or 31 for the last day of a month
};

}  // namespace rowvane
