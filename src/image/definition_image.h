#pragma once

#include <bit>
#include <string>

#include "core/definition/load_library.h"  // declares how to read an image
#include "core/instance.h"

namespace rowvane {

// Returns the compiled definition as stored in libraries and snapshots, with the rows of its "data"
// statement. For a running report, compile the definition that it writes, and store that.
std::string rvInstanceImageOut(RVInstance&, std::endian order = std::endian::little);

}  // namespace rowvane
