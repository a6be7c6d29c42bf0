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

 private:
    bool isSame(const RVGob&, std::int32_t row);

    RVInstance& instance_;
    std::vector<RVGob*> objects_;
};

}  // namespace rowvane
