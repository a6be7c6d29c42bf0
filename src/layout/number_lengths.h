#pragma once

#include <cstdint>
#include <optional>

#include "platform/values/cell_value.h"

namespace rowvane {

class RealFont;
class RVColumnGob;
class RVInstance;

// Avoids measuring most numbers of a column. Numbers in one format have the same width if they have the same
// number of digits, so one of each length is enough.
class NumberLengths {
 public:
    NumberLengths(const RVInstance&, const RVColumnGob&, const RealFont&);

    // Returns whether a number of the same length has been measured before. Returns false if the width
    // depends on the text.
    bool isKnown(const CellValue&);

 private:
    std::optional<int> decimals_;
    bool showsAllDecimals_ = false;              // the format shows as many decimals as a number has
    std::uint32_t positive_ = 0, negative_ = 0;  // one bit for each length
};

}  // namespace rowvane
