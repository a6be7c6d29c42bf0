#include "tests/support/people.h"

namespace rowvane {

void typeKey(int virtualKey) {
    pressKey(virtualKey);
    releaseKey(virtualKey);
}

void click(WindowHandle window, Point inClient, MouseButton button) {
    moveMouse(clientToScreen(window, inClient));
    pressMouse(button);
    releaseMouse(button);
}

void doubleClick(WindowHandle window, Point inClient) {
    click(window, inClient);
    click(window, inClient);
}

void drag(WindowHandle window, Point from, Point to) {
    Point end = clientToScreen(window, to);
    moveMouse(clientToScreen(window, from));
    pressMouse();
    moveMouse(end);
    releaseMouse();
}

}  // namespace rowvane
