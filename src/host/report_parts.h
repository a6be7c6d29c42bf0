#pragma once

#include "core/instance.h"

namespace rowvane {

// The settings that a statement keyword names, made on first use; null when it names none.
RVSettings* settingsOf(RVInstance&, std::u16string_view keyword);

}  // namespace rowvane
