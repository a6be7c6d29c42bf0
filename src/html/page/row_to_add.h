#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;
class RVRowRecord;
class RowSet;

// A row such as people add in the browser: a page holds its looks and its values.
class RowToAdd {
 public:
    explicit RowToAdd(RVInstance&);
    ~RowToAdd();
    RowToAdd(const RowToAdd&) = delete;
    RowToAdd& operator=(const RowToAdd&) = delete;

    const RVRowRecord& record() const { return *row_; }

    // Lets it stand behind all others.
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
