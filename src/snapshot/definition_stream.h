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

// The compiled definition from one stream, or when there is no good one, the text from the other. Null when
// neither is one.
std::unique_ptr<RVInstance> readDefinition(RVStorage&, const std::u16string& object,
                                           const std::u16string& source, TextForm, HostVm*,
                                           std::u16string* error = nullptr);

// The numbers of the reports inside, by the stored part of their names. A damaged list counts as none.
std::unordered_map<std::u16string, int> readReportList(RVStorage&, TextForm);

}  // namespace rowvane
