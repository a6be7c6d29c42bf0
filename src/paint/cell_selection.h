#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace rowvane {

class RVGob;
class RVInstance;

// Cells that are selected together: some columns and computed fields on some rows, from 0.
struct RVCellRange {
    std::int32_t first = 0, last = 0;  // as they were selected, maybe from below
    std::vector<RVGob*> columns;       // from the left

    bool hasRow(std::int32_t row) const {
        return first <= last ? row >= first && row <= last : row <= first && row >= last;
    }
};

// The selected cells of a control, which hosts know as a text: "1/3/emp_id/emp_name;5/5/salary" are rows 1 to
// 3 of two columns and row 5 of a third.
class RVCellSelection {
 public:
    bool isEmpty() const { return ranges_.empty(); }
    bool contains(std::int32_t row, const RVGob&) const;

    // False for a text that makes no sense: what was selected stays so.
    bool select(RVInstance&, std::u16string_view text);
    void select(RVInstance&, std::vector<RVCellRange>);
    const std::vector<RVCellRange>& ranges() const { return ranges_; }
    void clear() { ranges_.clear(); }
    // Objects that are gone have no cells.
    void forgetLostObjects(const RVInstance&);

    std::u16string text() const;
    // What the cells show, with tabs between the columns.
    std::u16string data(RVInstance&) const;

 private:
    void tidy(RVInstance&);

    std::vector<RVCellRange> ranges_;
};

}  // namespace rowvane
