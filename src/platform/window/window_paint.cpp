#include "platform/window/window_paint.h"

#include <algorithm>
#include <utility>

#include "platform/draw/raster_canvas.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_state.h"

namespace rowvane {

struct WindowSurface {
    explicit WindowSurface(Size size) : canvas(size), size(size) {}

    RasterCanvas canvas;
    Size size;
};

namespace {

Rect wholeOf(Size size) {
    return {0, 0, size.width, size.height};
}

// What was painted stays when the window gets another size.
std::shared_ptr<WindowSurface> surfaceOf(WindowHandle handle) {
    Window* window = findWindow(handle);
    Size size = clientSize(handle);
    if (!window) return std::make_shared<WindowSurface>(size);
    if (!window->surface || window->surface->size != size) {
        auto surface = std::make_shared<WindowSurface>(size);
        if (window->surface) {
            surface->canvas.drawImage(window->surface->canvas.image(), Point{});
        }
        window->surface = std::move(surface);
    }
    return window->surface;
}

void tellPainted(WindowHandle window) {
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
    tellPainted(window_);
}

Canvas& Painting::canvas() const {
    return surface_->canvas;
}

WindowCanvas::WindowCanvas(WindowHandle window) : window_(window), surface_(surfaceOf(window)) {
    surface_->canvas.save();
}

WindowCanvas::~WindowCanvas() {
    surface_->canvas.restore();
    tellPainted(window_);
}

Canvas& WindowCanvas::canvas() const {
    return surface_->canvas;
}

Region scrollWindow(WindowHandle handle, int dx, int dy, const Rect& area) {
    Window* window = findWindow(handle);
    if (!window) return {};
    Rect inside = intersect(area, wholeOf(clientSize(handle)));
    Region uncovered = surfaceOf(handle)->canvas.scroll(inside, dx, dy);
    // What was invalid moves along.
    Region invalid = window->update;
    invalid.keepWithin(inside);
    window->update.remove(inside);
    invalid.moveBy(dx, dy);
    invalid.keepWithin(inside);
    invalid.add(uncovered);
    for (const Rect& part : invalid.rectangles()) invalidateRect(handle, part, Erase::Yes);
    tellPainted(handle);
    return uncovered;
}

// --- The view from outside

namespace {

void show(Canvas& canvas, const Window& window, Point corner) {
    Rect client = clientArea(window).movedBy(corner.x, corner.y);
    canvas.save();
    Rect outline{corner.x, corner.y, corner.x + window.width, corner.y + window.height};
    canvas.clip(outline);
    canvas.fillRect(outline, {.color = GetSysColor(COLOR_BTNFACE)});
    if (window.style & WS_BORDER) canvas.frameRect(outline, {.color = GetSysColor(COLOR_WINDOWFRAME)});
    drawScrollBars(canvas, window, corner);
    canvas.clip(client);
    if (window.surface) {
        canvas.drawImage(window.surface->canvas.image(), Point{client.left, client.top});
    }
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
    RasterCanvas canvas(Size{window->width, window->height});
    show(canvas, *window, {});
    return canvas.image();
}

}  // namespace rowvane
