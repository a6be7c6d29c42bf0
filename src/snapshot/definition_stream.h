#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>

#include "core/instance.h"
#include "rowvane/storage.h"

namespace rowvane {

// How texts stand in a snapshot: in UTF-16, or in the code page of the settings.
enum class TextForm : std::uint8_t { Wide, Narrow };
// None when the storage is no snapshot.
std::optional<TextForm> textForm(RVStorage&);

// A definition from its text, or when that isn't one, from its compiled form, which lacks a few settings.
// Null when neither is good.
std::unique_ptr<RVInstance> readDefinition(RVStorage&, const std::u16string& object,
                                           const std::u16string& source, TextForm, HostVm*,
                                           std::u16string* error = nullptr);

// The numbers of the reports inside, by the stored part of their names. A damaged list counts as none.
std::unordered_map<std::u16string, int> readReportList(RVStorage&, TextForm);

}  // namespace rowvane
