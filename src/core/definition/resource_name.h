#pragma once

#include <string>
#include <string_view>

namespace rowvane {

class RVInstance;

// Where the program keeps a file that the report names: another name, or the same. Throws InstanceDestroyed
// when it ended the control.
std::u16string resolveResourceName(const RVInstance&, std::u16string_view name);

}  // namespace rowvane
