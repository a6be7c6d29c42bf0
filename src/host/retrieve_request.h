#pragma once

#include <cstdint>

#include "rowvane/rowvane.h"

namespace rowvane {

class RVInstance;

// Retrieves with the arguments of a host; see rvRetrieve in the interface.
std::int32_t retrieve(RVInstance&, const ::RVRetrieveArgs*, bool processMessages);

}  // namespace rowvane
