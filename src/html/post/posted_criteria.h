#pragma once

#include <span>

#include "html/post/posted_context.h"

namespace rowvane {

class RVInstance;

// Puts into the lines of criteria what people look for; shows them first. 0, or what the first refused one
// has come to.
int takeCriteria(RVInstance&, std::span<const PostedChange>);

}  // namespace rowvane
