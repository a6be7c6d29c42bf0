#pragma once

#include <cstdint>
#include <string_view>

#include "platform/window/window.h"
#include "rowvane/rowvane.h"

namespace rowvane {

// Windows of this class show the graph of a program that they get as their parameter.
std::u16string_view graphWindowClass();
bool isGraphWindow(WindowHandle);

// Into the pixels of a program, as rvPaintDC answers.
std::intptr_t paintGraphWindow(WindowHandle, const RVPixels*);

}  // namespace rowvane
