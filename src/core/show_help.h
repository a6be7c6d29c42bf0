#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Opens the help file of the report at a topic. The default is the topic that the report specifies. Does
// nothing if the report has no help file.
void rvShowHelp(const RVInstance&, std::u16string_view topic = {});

}  // namespace rowvane
