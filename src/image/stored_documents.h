#pragma once

#include <optional>
#include <string>

#include "core/definition/load_library.h"  // declares how to read them
#include "core/instance.h"

namespace rowvane {

// Returns the embedded documents of a definition, which libraries store next to it. Each is preceded by its
// length, and objects refer to them by their number. Returns nothing if the definition can't contain
// documents.
std::optional<std::string> rvOleImageOutContent(const RVInstance&);

}  // namespace rowvane
