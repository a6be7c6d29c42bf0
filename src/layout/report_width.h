#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// Measures how far the objects reach to the right, as the width of the report.
void rvReportComputeWidth(RVInstance&);
// What needs paper, in pixels: all that may show on some row, but no border.
std::int32_t widthOnPaper(const RVInstance&);

}  // namespace rowvane
