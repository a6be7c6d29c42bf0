#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Opens the help file that the report names, at a topic or at the report's own. Nothing without a file.
void rvShowHelp(const RVInstance&, std::u16string_view topic = {});

}  // namespace rowvane
