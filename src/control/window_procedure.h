#pragma once

#include <string_view>

#include "platform/window/window.h"

namespace rowvane {

// The class of control windows. WindowCreation::parameter is the number of a compiled instance, which the
// window then owns; without one the window's text names a report of a library: "typ(crosstab)". A window for
// which there is no report stays empty.
std::u16string_view controlWindowClass();

// Every message to a control goes through here. One that ends the control answers -1.
LResult windowProcedure(WindowHandle, unsigned message, WParam, LParam);

}  // namespace rowvane
