#pragma once

#include <string>
#include <string_view>

namespace rowvane {

class RVInstance;

// Returns the path of a file that the report refers to. The host program can replace the name. Throws
// InstanceDestroyed if it destroys the control.
std::u16string resolveResourceName(const RVInstance&, std::u16string_view name);

}  // namespace rowvane
