#include "platform/window/window_paint.h"

#include <cmath>
#include <utility>

#include "platform/draw/raster_canvas.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_state.h"

namespace rowvane {

struct WindowSurface {
    explicit WindowSurface(Size size)
        : canvas(scaled(size), 0xFFFFFF, {}, windowThread().scale), size(size), scale(windowThread().scale) {}

    static Size scaled(Size size) {
        const auto pixels = [](int length) {
            return static_cast<int>(std::lround(length * windowThread().scale));
        };
        return {pixels(size.width), pixels(size.height)};
    }
    void drawOn(Canvas& target, Point corner) const {
        target.drawImage(canvas.image(), canvas.image().bounds(),
                         {corner.x, corner.y, corner.x + size.width, corner.y + size.height});
    }

    RasterCanvas canvas;
    Size size;
    double scale;
};

namespace {

// Returns the surface of a window. If the size has changed, copies the previous content.
std::shared_ptr<WindowSurface> surfaceOf(WindowHandle handle) {
    Window* window = findWindow(handle);
    Size size = clientSize(handle);
    if (!window) return std::make_shared<WindowSurface>(size);
    const bool isUsable = window->surface && window->surface->scale == windowThread().scale;
    if (!isUsable || window->surface->size != size) {
        auto surface = std::make_shared<WindowSurface>(size);
        if (isUsable) window->surface->drawOn(surface->canvas, {});
        window->surface = std::move(surface);
    }
    return window->surface;
}

void notifyPainted(WindowHandle window) {
    if (Desktop* desktop = windowThread().desktop) desktop->painted(topLevelOf(window));
}

}  // namespace

Painting::Painting(WindowHandle handle) : window_(handle), surface_(surfaceOf(handle)) {
    Window* window = findWindow(handle);
    bool erase = false;
    if (window) {
        region_ = window->update;
        erase = window->erase;
        ++window->paintings;
    }
    validateWindow(handle);
    surface_->canvas.save();
    surface_->canvas.clip(region_);
    if (erase) sendMessage(handle, WM_ERASEBKGND, reinterpret_cast<WParam>(&surface_->canvas));
}

Painting::~Painting() {
    surface_->canvas.restore();
    if (Window* window = findWindow(window_)) --window->paintings;
    notifyPainted(window_);
}

Canvas& Painting::canvas() const {
    return surface_->canvas;
}

// --- The picture of a window

namespace {

void show(Canvas& canvas, const Window& window, Point corner) {
    Rect client = clientArea(window).movedBy(corner.x, corner.y);
    canvas.save();
    Rect outline{corner.x, corner.y, corner.x + window.width, corner.y + window.height};
    canvas.clip(outline);
    canvas.fillRect(outline, {.color = GetSysColor(COLOR_BTNFACE)});
    if (window.style & WS_BORDER) canvas.frameRect(outline, {.color = GetSysColor(COLOR_BTNSHADOW)});
    drawScrollBars(canvas, window, corner);
    canvas.clip(client);
    if (window.surface) window.surface->drawOn(canvas, {client.left, client.top});
    for (auto child = window.children.rbegin(); child != window.children.rend(); ++child) {
        const Window* lower = findWindow(*child);
        if (lower && (lower->style & WS_VISIBLE)) {
            show(canvas, *lower, {client.left + lower->x, client.top + lower->y});
        }
    }
    canvas.restore();
}

}  // namespace

Image windowImage(WindowHandle handle) {
    const Window* window = findWindow(handle);
    if (!window) return {};
    RasterCanvas canvas(WindowSurface::scaled({window->width, window->height}), 0xFFFFFF, {},
                        windowThread().scale);
    show(canvas, *window, {});
    return canvas.image();
}

}  // namespace rowvane
