#pragma once

#include <string_view>

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// Returns the window class of controls. WindowCreation::parameter is the id of a compiled instance, which the
// window then owns. Without an instance, the title of the window names a report in a library, such as
// "typ(crosstab)". If there is no such report, the window stays empty.
std::u16string_view controlWindowClass();

// Returns whether a message must be ignored because a host callback is running and the control can't be
// changed. This applies to mouse, keyboard, command and timer messages.
bool ignoresMessage(const RVInstance&, unsigned message);

// Receives all messages to a control. Returns -1 if the control was destroyed meanwhile.
LResult windowProcedure(WindowHandle, unsigned message, WParam, LParam);

}  // namespace rowvane
