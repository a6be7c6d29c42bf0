#pragma once

#include <string_view>

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// The class of control windows. WindowCreation::parameter is the number of a compiled instance, which the
// window then owns; without one the window's text names a report of a library: "typ(crosstab)". A window for
// which there is no report stays empty.
std::u16string_view controlWindowClass();

// Whether a message is of what people do, with mouse, keys, commands and timers, while the control waits for
// the program and must not change: then nothing happens.
bool waitsWithPeople(const RVInstance&, unsigned message);

// Every message to a control goes through here. One that ends the control answers -1.
LResult windowProcedure(WindowHandle, unsigned message, WParam, LParam);

}  // namespace rowvane
