#pragma once

namespace rowvane {

class RVInstance;

// Whether a window with this report shows it page by page, each with the headers of its groups, and not as one
// strip.
bool windowBreaksPages(const RVInstance&);

}  // namespace rowvane
