#include "graph/draw/shown_graph.h"

#include <cmath>

#include "graph/draw/graph_painter.h"
#include "platform/draw/raster_canvas.h"

namespace rowvane {

namespace {

// Larger images are drawn directly instead of being kept.
constexpr std::int64_t mostKeptPixels = 16'000'000;

}  // namespace

void ShownGraph::forgetPicture() {
    picture_.reset();
    image_ = {};
}

const GraphPicture& ShownGraph::picture(const Canvas& device) {
    if (companion) companion->update(graph);
    const DeviceFacts& facts = device.device();
    const bool isSameDevice =
        facts.dotsPerInchY == device_.dotsPerInchY && facts.technology == device_.technology;
    if (!picture_ || graph.dirty || !isSameDevice) {
        forgetPicture();
        picture_ = GraphPainter(graph, device).paint();
        device_ = facts;
        graph.dirty = false;
    }
    return *picture_;
}

void ShownGraph::showDirect(Canvas& canvas, const Rect& place) {
    if (place.isEmpty()) return;
    graph.setSize(place.width(), place.height());
    const GraphPicture& shown = picture(canvas);
    const CanvasState state(canvas);
    canvas.clip(place);
    canvas.moveOrigin(place.left, place.top);
    shown.draw(canvas);
}

void ShownGraph::show(Canvas& canvas, const Rect& place) {
    const bool isOpaque = !isTransparent(graph.attributes.background);
    if (!isOpaque || std::int64_t{place.width()} * place.height() > mostKeptPixels)
        return showDirect(canvas, place);
    if (place.isEmpty()) return;
    graph.setSize(place.width(), place.height());
    const GraphPicture& shown = picture(canvas);
    // Use the resolution of the screen.
    const auto* screen = dynamic_cast<const RasterCanvas*>(&canvas);
    const double scale = screen ? screen->scale() : 1;
    if (image_.pixels.empty() || scale != scale_) {
        scale_ = scale;
        const auto pixels = [=](int length) { return static_cast<int>(std::lround(length * scale)); };
        RasterCanvas target({pixels(place.width()), pixels(place.height())}, 0xFFFFFF, canvas.device(),
                            scale);
        shown.draw(target);
        image_ = target.image();
    }
    canvas.drawImage(image_, image_.bounds(), place);
}

}  // namespace rowvane
