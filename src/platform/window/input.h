#pragma once

#include <cstdint>
#include <string_view>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"

// Simulates mouse and keyboard input, for a desktop or a test. Each call returns when the windows have
// handled the input. Any window may have been destroyed by then.
namespace rowvane {

enum class MouseButton : std::uint8_t { Left, Right, Middle };

Point mousePosition();
// Sets the position without sending a message to a window.
void setMousePosition(Point onScreen);
// A desktop passes the top-level window under the mouse, because only the desktop knows which window is in
// front.
void moveMouse(Point onScreen, WindowHandle topLevel = {});
void pressMouse(MouseButton button = MouseButton::Left);
void releaseMouse(MouseButton button = MouseButton::Left);
// Positive distances are up or to the right. One notch of the wheel is 120.
enum class WheelWay : std::uint8_t { Down, Across };
void turnWheel(int distance, WheelWay = WheelWay::Down);
// Sends WM_MOUSELEAVE once, when the mouse leaves the window.
void trackMouseLeave(WindowHandle window);

// The maximum time in milliseconds and distance in pixels between the presses of a double click.
inline constexpr std::uint32_t doubleClickTime = 500;
inline constexpr int doubleClickDistance = 4;
// While a mouse button is held, returns 2 for the second press of a double click, and 3 for a third one,
// although windows receive it as a single press. Otherwise returns 0, for example if a screen reader presses
// a button.
int clickCount();

// Sends a key to the window with the focus, together with the character that the key types.
void pressKey(int virtualKey);
void releaseKey(int virtualKey);
// Returns false if Alt was pressed and the last character isn't an access key.
bool typeText(std::u16string_view text);

}  // namespace rowvane
