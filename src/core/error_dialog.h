#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Shows an error message over the control. Long messages can be scrolled. Shows nothing if message boxes are
// disabled for the control or if the host program displays errors itself. Throws InstanceDestroyed if the
// control is destroyed while the dialog is open.
void rvShowErrorDialog(RVInstance&, std::u16string_view text);

}  // namespace rowvane
