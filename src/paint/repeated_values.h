#pragma once

#include <cstdint>
#include <vector>

namespace rowvane {

class RVGob;
class RVInstance;

// The objects of a "sparse" statement: on each row those are left out that show the same as on the row above,
// up to the first that differs.
class RepeatedValues {
 public:
    explicit RepeatedValues(RVInstance&);

    bool isEmpty() const { return objects_.empty(); }
    // Marks the objects for a row; none at the top of a page or group, where `repeats` is false.
    void rvSuppressRepeatingValues(std::int32_t row, bool repeats);
    // The same on a page that begins with a row of its own.
    void markOnPage(std::int32_t row, std::int32_t firstRow);
    // For who shows every value: painting leaves its marks.
    void unmark() { rvSuppressRepeatingValues(0, false); }

 private:
    bool isSame(const RVGob&, std::int32_t row);

    RVInstance& instance_;
    std::vector<RVGob*> objects_;
};

}  // namespace rowvane
