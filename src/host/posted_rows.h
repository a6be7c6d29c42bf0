#pragma once

#include <cstdint>

#include "rowvane/rowvane.h"

namespace rowvane {

class RVInstance;

// Adds rows of typed values that a program hands over, all of them or none: 0, -10 for a value that can't be
// converted, -11 for other columns.
std::int32_t appendPostedRows(RVInstance&, const ::RVPostedRows&);

}  // namespace rowvane
