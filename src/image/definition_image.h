#pragma once

#include <bit>
#include <string>

#include "core/instance.h"
#include "core/definition/load_library.h"  // how it is read

namespace rowvane {

// A compiled definition in the form in which libraries and snapshots keep it, with the rows of its own "data"
// statement. A report that runs is to be stored as the definition that it writes.
std::string rvInstanceImageOut(RVInstance&, std::endian order = std::endian::little);

}  // namespace rowvane
