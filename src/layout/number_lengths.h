#pragma once

#include <cstdint>
#include <optional>

#include "platform/values/cell_value.h"

namespace rowvane {

class RealFont;
class RVColumnGob;
class RVInstance;

// Numbers in one format are as wide as they have digits, so that one of each length tells how wide a column
// has to be.
class NumberLengths {
 public:
    NumberLengths(const RVInstance&, const RVColumnGob&, const RealFont&);

    // Whether another of its length has been asked for before. False where only its text tells.
    bool isKnown(const CellValue&);

 private:
    std::optional<int> decimals_;
    bool showsAllDecimals_ = false;              // however many there are
    std::uint32_t positive_ = 0, negative_ = 0;  // a bit for each length
};

}  // namespace rowvane
