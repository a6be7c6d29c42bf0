#pragma once

namespace rowvane {

class RVInstance;

// Returns whether a window shows the report in pages that repeat the group headers, and not as one continuous
// strip.
bool windowBreaksPages(const RVInstance&);

}  // namespace rowvane
