#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "core/instance.h"

namespace rowvane {

// Compiles a definition. If it contains an error, returns null and stores the first error with its line and
// column in `error`. If `error` is null, shows it in a message box. For an empty text, returns null without
// an error.
std::unique_ptr<RVInstance> compileDefinition(std::u16string_view text, std::u16string* error = nullptr,
                                              HostVm* host = nullptr);
// Compiles a definition during the work of a control, with the functions of its host program. Throws
// InstanceDestroyed if the host program destroys the control meanwhile.
std::unique_ptr<RVInstance> compileFor(const RVInstance& control, std::u16string_view text,
                                       std::u16string* error = nullptr);

}  // namespace rowvane
