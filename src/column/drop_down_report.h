#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/cell_value.h"

namespace rowvane {

class RVColumnGob;
class RVInstance;

// The report among whose rows the user chooses the values of a column. It is loaded when a cell first asks
// for it, and retrieves through the connection of the report around it.
class DropDownReport {
 public:
    // Appends what it shows for a value of the column, as the cell formats it. False when it doesn't have the
    // value.
    bool appendDisplay(std::u16string& out, const RVInstance& parent, const RVColumnGob&, const CellValue&,
                       std::u16string_view format, std::uint32_t& color);
    // Whether values look like those of the parent's column, and take its format.
    bool sharesFormat() const { return sharesFormat_; }

 private:
    void load(const RVInstance& parent, const RVColumnGob&);
    void retrieve(const RVInstance& parent);
    void listRows();

    std::u16string name_, displayName_, dataName_;  // as they were loaded
    std::unique_ptr<RVInstance> child_;
    int display_ = 0, data_ = 0;  // columns of the child; 0 for the display of a computed field
    bool sharesFormat_ = false;
    std::uint64_t parentRows_ = 0;                   // the rows for which it was last retrieved
    std::unordered_map<std::u16string, int> rowOf_;  // by the text of the data
};

}  // namespace rowvane
