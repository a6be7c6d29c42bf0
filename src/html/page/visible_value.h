#pragma once

#include <cstdint>
#include <optional>

namespace rowvane {

class RVColumnGob;
class RVInstance;

// Finds the rows in which a field shows its values. A field can hide a value because the row above shows the
// same one. The browser still needs this value to sort the rows. All other hidden values must not be in a
// page, because users can read its source.
class VisibleValue {
 public:
    VisibleValue(RVInstance&, const RVColumnGob&);

    // Returns the row in which the field shows the value of `row`. This is `row` itself, or a row above it if
    // the value is only hidden as a repetition. Returns nothing for all other hidden values.
    std::optional<std::int32_t> rowShowing(std::int32_t row);

 private:
    bool isRepeated(std::int32_t row) const;

    RVInstance& instance_;
    const RVColumnGob& field_;
    const bool mayHideRepeated_;
    // The last call and its result, so that a long sequence of repetitions is only searched once.
    std::int32_t lastRow_ = -1;
    std::optional<std::int32_t> lastResult_;
};

}  // namespace rowvane
