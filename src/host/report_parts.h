#pragma once

#include "core/instance.h"

namespace rowvane {

// Returns the settings of the statement with this keyword, and creates them if necessary. Returns null if
// there is no such statement.
RVSettings* settingsOf(RVInstance&, std::u16string_view keyword);

}  // namespace rowvane
