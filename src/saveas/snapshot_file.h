#pragma once

#include <string_view>

#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Saves the definition, the rows and the nested reports in one file. Implemented in snapshot/.
Status saveSnapshotFile(RVInstance&, std::u16string_view fileName);

}  // namespace rowvane
