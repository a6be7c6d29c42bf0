#pragma once

#include "platform/window/dialogs.h"

namespace rowvane {

class RVInstance;

// Shows a dialog of a control with shrDialogBoxParam, and returns its result. If the control is destroyed
// meanwhile, the dialog closes and the function throws InstanceDestroyed.
int controlDialog(RVInstance&, int templateNumber, WindowHandle owner, DialogProcedure procedure,
                  void* parameter);

}  // namespace rowvane
