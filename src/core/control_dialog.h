#pragma once

#include "platform/window/dialogs.h"

namespace rowvane {

class RVInstance;

// shrDialogBoxParam about a control: the dialog closes when that ends. Then it throws InstanceDestroyed.
int controlDialog(RVInstance&, int templateNumber, WindowHandle owner, DialogProcedure procedure,
                  void* parameter);

}  // namespace rowvane
