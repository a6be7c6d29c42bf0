#pragma once

#include <cstdint>
#include <string_view>

#include "platform/window/window.h"
#include "rowvane/rowvane.h"

namespace rowvane {

// Returns the class of windows that show a graph of the host program. The parameter of a new window is the
// graph.
std::u16string_view graphWindowClass();
bool isGraphWindow(WindowHandle);

// Paints the window into the memory of the host program. Returns the result for rvPaintDC.
std::intptr_t paintGraphWindow(WindowHandle, const RVPixels*);

}  // namespace rowvane
