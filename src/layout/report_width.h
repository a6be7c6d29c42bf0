#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// Computes the width of the report (RVInstance::designWidth) from the right edges of its visible objects.
void rvReportComputeWidth(RVInstance&);
// Returns the width that has to be printed, in pixels: the right edge of all objects that are visible in any
// row, without borders.
std::int32_t widthOnPaper(const RVInstance&);

}  // namespace rowvane
