#pragma once

#include <cstdint>

#include "rowvane/rowvane.h"

namespace rowvane {

class RVInstance;

// Appends rows of typed values from a host program. If one value can't be converted, appends none. Returns 0
// or an `RVAppendResult`.
std::int32_t appendPostedRows(RVInstance&, const ::RVPostedRows&);

}  // namespace rowvane
