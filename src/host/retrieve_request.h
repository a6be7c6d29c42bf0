#pragma once

#include <cstdint>

#include "rowvane/rowvane.h"

namespace rowvane {

class RVInstance;

// Whether arguments can have this RVValueType.
bool isArgumentType(std::int32_t type);
// Retrieves with the arguments of a host; see rvRetrieve in the interface.
std::int32_t retrieve(RVInstance&, const ::RVRetrieveArgs*, bool processMessages);

}  // namespace rowvane
