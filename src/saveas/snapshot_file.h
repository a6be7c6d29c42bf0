#pragma once

#include <string_view>

#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Writes the report with its definition, its rows and the reports inside it into one file. Implemented in
// snapshot/.
Status saveSnapshotFile(RVInstance&, std::u16string_view fileName);

}  // namespace rowvane
