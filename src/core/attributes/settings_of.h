#pragma once

#include "core/attributes/settings_object.h"
#include "core/instance.h"

namespace rowvane {

// Returns the settings of one kind, or null if the definition doesn't have them.
template <typename Settings>
Settings* settingsOf(const RVInstance& instance) {
    for (const auto& settings : instance.settings)
        if (auto* found = dynamic_cast<Settings*>(settings.get())) return found;
    return nullptr;
}

}  // namespace rowvane
