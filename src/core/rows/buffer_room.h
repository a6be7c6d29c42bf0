#pragma once

#include <algorithm>
#include <cstddef>

#include "core/rows/row_record.h"

namespace rowvane {

// Room for so many rows more. Whoever moves rows makes it before he takes the first one away: what follows
// can't fail, so that no row is lost on its way, or stands in both buffers.
inline void makeRoom(RVDataBuffer& rows, std::size_t count = 1) {
    const std::size_t needed = rows.size() + count;
    if (needed > rows.capacity()) rows.reserve(std::max(needed, 2 * rows.capacity()));
}

}  // namespace rowvane
