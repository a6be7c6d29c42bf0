#pragma once

#include <string>

#include "core/instance.h"
#include "core/definition/load_library.h"  // how they are read

namespace rowvane {

// The documents that belong to a definition, as libraries keep them beside it: each with its length, in the
// order of the numbers by which the objects know them. Empty when there are none.
std::string rvOleImageOutContent(const RVInstance&);

}  // namespace rowvane
