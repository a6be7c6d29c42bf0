#pragma once

#include <cmath>

namespace rowvane {

// A sum of many numbers that also adds up the rounding errors of each addition, so that a total of prices is
// exact to the cent.
class DoubleSum {
 public:
    void add(double value) {
        const double next = total_ + value;
        rest_ += std::abs(total_) >= std::abs(value) ? total_ - next + value : value - next + total_;
        total_ = next;
    }
    void add(const DoubleSum& more) {
        add(more.total_);
        rest_ += more.rest_;
    }
    double value() const { return std::isfinite(rest_) ? total_ + rest_ : total_; }

 private:
    double total_ = 0, rest_ = 0;
};

}  // namespace rowvane
