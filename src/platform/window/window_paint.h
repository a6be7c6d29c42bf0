#pragma once

#include <memory>
#include <optional>

#include "platform/draw/canvas.h"
#include "platform/draw/region.h"
#include "platform/window/message_queue.h"
#include "platform/window/window.h"

// Each window draws on its own surface, and windowImage combines the surfaces. So a window doesn't have to be
// painted again when another window above it is closed.
namespace rowvane {

struct WindowSurface;

// Handles WM_PAINT: provides the canvas, clipped to the invalid region, and makes this region valid. The
// object remains usable if the window is destroyed in the meantime.
class Painting {
 public:
    explicit Painting(WindowHandle window);
    ~Painting();
    Painting(const Painting&) = delete;
    Painting& operator=(const Painting&) = delete;

    Canvas& canvas() const;
    const Region& region() const { return region_; }

 private:
    WindowHandle window_;
    std::shared_ptr<WindowSurface> surface_;
    Region region_;
};

// Returns the picture of a window and its descendants in pixels of the desktop. Doesn't paint invalid parts:
// call dispatchMessages() or updateWindow() first.
Image windowImage(WindowHandle window);

// The colors of a control, which its parent can change. For WM_CTLCOLOREDIT and similar messages, wParam
// points to the default colors. If the parent changes them, it returns a value other than 0.
struct ControlColors {
    Color text;
    std::optional<Color> background;  // without a value, the control has the background of its parent
};

}  // namespace rowvane
