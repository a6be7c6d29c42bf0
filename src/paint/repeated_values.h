#pragma once

#include <cstdint>
#include <vector>

namespace rowvane {

class RVGob;
class RVInstance;

// The objects of a "sparse" statement. In each row, they are hidden if they show the same value as in the row
// above, up to the first one that differs.
class RepeatedValues {
 public:
    explicit RepeatedValues(RVInstance&);

    bool isEmpty() const { return objects_.empty(); }
    // Sets which objects are hidden in a row. At the top of a page or group, `repeats` is false and all are
    // shown.
    void rvSuppressRepeatingValues(std::int32_t row, bool repeats);
    // Does the same for a page that begins with `firstRow`.
    void markOnPage(std::int32_t row, std::int32_t firstRow);
    // Shows all objects again, for code that needs every value. Painting doesn't reset them.
    void unmark() { rvSuppressRepeatingValues(0, false); }

 private:
    bool isSame(const RVGob&, std::int32_t row);

    RVInstance& instance_;
    std::vector<RVGob*> objects_;
};

}  // namespace rowvane
