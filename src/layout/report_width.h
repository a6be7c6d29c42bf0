#pragma once

namespace rowvane {

class RVInstance;

// Measures how far the objects reach to the right, as the width of the report.
void rvReportComputeWidth(RVInstance&);

}  // namespace rowvane
