#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Shows an error over the control, in a window that scrolls when the text is long. Nothing is shown when the
// control shows no messages or the host shows errors itself. Throws InstanceDestroyed when the control went
// away meanwhile.
void rvShowErrorDialog(RVInstance&, std::u16string_view text);

}  // namespace rowvane
