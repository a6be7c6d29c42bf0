#pragma once

#include <optional>
#include <string>

#include "core/definition/load_library.h"  // how they are read
#include "core/instance.h"

namespace rowvane {

// The documents that belong to a definition, as libraries keep them beside it: each with its length, in the
// order of the numbers by which the objects know them. None when the definition has no place for documents.
std::optional<std::string> rvOleImageOutContent(const RVInstance&);

}  // namespace rowvane
