#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;
class RVRowRecord;
class RowSet;

// A new row with its initial values. A page contains its elements and values, so that the user can add rows
// in the browser.
class RowToAdd {
 public:
    explicit RowToAdd(RVInstance&);
    ~RowToAdd();
    RowToAdd(const RowToAdd&) = delete;
    RowToAdd& operator=(const RowToAdd&) = delete;

    const RVRowRecord& record() const { return *row_; }

    // Shows the row after all others as long as this object exists.
    class Shown {
     public:
        explicit Shown(RowToAdd&);
        ~Shown();
        Shown(const Shown&) = delete;
        Shown& operator=(const Shown&) = delete;

        std::int32_t number() const { return number_; }

     private:
        RowSet& rows_;
        const std::int32_t number_;
    };

 private:
    RowSet& rows_;
    RVRowRecord* row_;
};

}  // namespace rowvane
