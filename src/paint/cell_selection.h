#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace rowvane {

class RVGob;
class RVInstance;

// A block of selected cells: some columns and computed fields in some rows, which are numbered from 0.
struct RVCellRange {
    std::int32_t first = 0, last = 0;  // `last` is smaller if the user selected upwards
    std::vector<RVGob*> columns;       // from left to right

    bool hasRow(std::int32_t row) const {
        return first <= last ? row >= first && row <= last : row <= first && row >= last;
    }
};

// The selected cells of a control. Host programs use a string for them: "1/3/emp_id/emp_name;5/5/salary"
// selects two columns in the rows 1 to 3, and a third column in row 5.
class RVCellSelection {
 public:
    bool isEmpty() const { return ranges_.empty(); }
    bool contains(std::int32_t row, const RVGob&) const;
    // Returns whether other cells than this one are selected.
    bool containsOthers(std::int32_t row, const RVGob&) const;

    // Returns false if the string has errors. Then the selection doesn't change.
    bool select(RVInstance&, std::u16string_view text);
    void select(RVInstance&, std::vector<RVCellRange>);
    const std::vector<RVCellRange>& ranges() const { return ranges_; }
    void clear() { ranges_.clear(); }
    // Removes objects that no longer exist.
    void forgetLostObjects(const RVInstance&);

    std::u16string text() const;
    // Returns the cells as tab-separated text.
    std::u16string data(RVInstance&) const;

 private:
    void tidy(RVInstance&);

    std::vector<RVCellRange> ranges_;
};

}  // namespace rowvane
