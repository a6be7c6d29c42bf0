#pragma once

#include <algorithm>
#include <cstddef>

#include "core/rows/row_record.h"

namespace rowvane {

// Reserves memory for `count` more rows. Call this before you remove rows from another buffer: then the move
// can't fail, so no row is lost or contained in both buffers.
inline void makeRoom(RVDataBuffer& rows, std::size_t count = 1) {
    const std::size_t needed = rows.size() + count;
    if (needed > rows.capacity()) rows.reserve(std::max(needed, 2 * rows.capacity()));
}

}  // namespace rowvane
