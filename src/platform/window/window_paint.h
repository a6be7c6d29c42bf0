#pragma once

#include <memory>
#include <optional>

#include "platform/draw/canvas.h"
#include "platform/draw/region.h"
#include "platform/window/message_queue.h"
#include "platform/window/window.h"

// Every window draws on a surface of its own; seen from outside they lie over each other as the tree says. So
// what a window covers need not be painted again when it goes.
namespace rowvane {

struct WindowSurface;

// The answer to WM_PAINT: gives the canvas, clipped to what is invalid, and makes it valid. Stays usable when
// the window is destroyed meanwhile.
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

// What a window and all in it look like, in pixels of the desktop. Paints nothing: dispatchMessages() first,
// or updateWindow.
Image windowImage(WindowHandle window);

// How a parent wants its control drawn. With WM_CTLCOLOREDIT and its companions wParam points to the colours
// that the control would take; an answer other than 0 means that they were changed.
struct ControlColors {
    Color text;
    std::optional<Color> background;  // none: as the parent's surface is
};

}  // namespace rowvane
