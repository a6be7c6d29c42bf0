#pragma once

#include <span>

#include "html/post/posted_context.h"

namespace rowvane {

class RVInstance;

// Shows the criteria, and stores those that the user entered on a page. Returns 0, or the error of the first
// line that was refused.
int takeCriteria(RVInstance&, std::span<const PostedChange>);

}  // namespace rowvane
