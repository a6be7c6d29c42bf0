#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "core/instance.h"
#include "rowvane/storage.h"

namespace rowvane {

// The encoding of strings in a snapshot: UTF-16, or the code page of the settings.
enum class TextForm : std::uint8_t { Wide, Narrow };
// Returns nothing if the storage isn't a snapshot.
std::optional<TextForm> textForm(RVStorage&);

// Reads a definition from its text. If this is invalid, uses the compiled form, which lacks a few settings.
// Returns null if both are invalid.
std::unique_ptr<RVInstance> readDefinition(RVStorage&, const std::u16string& object,
                                           const std::u16string& source, TextForm, HostVm*,
                                           std::u16string* error = nullptr);

// Returns the numbers of the nested reports by their names, as stored. Treats a damaged list as empty.
std::unordered_map<std::u16string, int> readReportList(RVStorage&, TextForm);

}  // namespace rowvane
