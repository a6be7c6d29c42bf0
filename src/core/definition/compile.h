#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "core/instance.h"

namespace rowvane {

// Turns a definition text into an instance with its root object. Null when there is an error; the first one,
// with its line and column, goes to `error`, or without one to the user. An empty text is no error.
std::unique_ptr<RVInstance> compileDefinition(std::u16string_view text, std::u16string* error = nullptr,
                                              HostVm* host = nullptr);
// The same for the work of a control, with the functions of its program. These may end the control meanwhile:
// InstanceDestroyed.
std::unique_ptr<RVInstance> compileFor(const RVInstance& control, std::u16string_view text,
                                       std::u16string* error = nullptr);

}  // namespace rowvane
