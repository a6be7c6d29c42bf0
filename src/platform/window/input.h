#pragma once

#include <cstdint>
#include <string_view>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"

// What people do with mouse and keyboard, told by a desktop or a test. Every call returns when the windows
// have handled it, and any of them may be gone then.
namespace rowvane {

enum class MouseButton : std::uint8_t { Left, Right, Middle };

Point mousePosition();
// Without telling any window.
void setMousePosition(Point onScreen);
// A desktop, which alone knows how windows lie over each other there, names the one at the top level that is
// under it.
void moveMouse(Point onScreen, WindowHandle topLevel = {});
void pressMouse(MouseButton button = MouseButton::Left);
void releaseMouse(MouseButton button = MouseButton::Left);
// Up or to the right is positive, a notch of the wheel is 120.
enum class WheelWay : std::uint8_t { Down, Across };
void turnWheel(int distance, WheelWay = WheelWay::Down);
// WM_MOUSELEAVE once, as soon as the mouse points elsewhere.
void trackMouseLeave(WindowHandle window);

// Two presses are a double click within this time and distance.
inline constexpr std::uint32_t doubleClickTime = 500;
inline constexpr int doubleClickDistance = 4;

// A key goes to the window with the focus, with the character that it types.
void pressKey(int virtualKey);
void releaseKey(int virtualKey);
// False when the last letter came with Alt and was no access key.
bool typeText(std::u16string_view text);

}  // namespace rowvane
