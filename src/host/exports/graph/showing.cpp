#include "graph/draw/hit_test.h"
#include "host/exports/program_pixels.h"
#include "host/graph_frame.h"
#include "platform/draw/measuring_canvas.h"
#include "platform/draw/raster_canvas.h"
#include "platform/window/clipboard.h"

// Painting graphs into the memory of host programs, and finding the elements at a position.

using namespace rowvane;

namespace {

int32_t show(RVGraphHandle graph, const RVPixels* device, const Rect& place,
             void (ShownGraph::*draw)(Canvas&, const Rect&)) {
    return onShownGraph(graph, -1, [=](ShownGraph& shown) {
        if (!isDevice(device)) return -1;
        RasterCanvas canvas({device->width, device->height});
        canvas.drawImage(readPixels(*device), {0, 0});  // visible where the graph has no color
        (shown.*draw)(canvas, place);
        writePixels(*device, canvas.image(), Region(place));
        return 0;
    });
}

// Returns the picture of a graph for screens.
const GraphPicture& pictureOf(ShownGraph& shown) {
    return shown.picture(MeasuringCanvas(FontSource::Installed));
}

GraphElement elementAt(ShownGraph& shown, const RVPoint& point) {
    return rowvane::elementAt(shown.graph, pictureOf(shown),
                              {static_cast<double>(point.x), static_cast<double>(point.y)});
}

void storeKind(BGRElementKind found, int32_t* kind) {
    if (found != BGRElementKind::None) *kind = static_cast<int32_t>(found);
}

void invert(const RVPixels& device, const GraphOutline& outline, RVPoint corner) {
    for (int32_t y = 0; y < device.height; ++y)
        for (int32_t x = 0; x < device.width; ++x)
            if (contains(outline, {x - corner.x + 0.5, y - corner.y + 0.5}))
                device.pixels[std::ptrdiff_t{y} * device.stride + x] ^= 0xFFFFFF;
}

}  // namespace

int32_t BGR_ShowGraph(RVGraphHandle graph, const RVPixels* device, int32_t x, int32_t y, int32_t width,
                      int32_t height) {
    return show(graph, device, {x, y, x + width, y + height}, &ShownGraph::show);
}

int32_t BGR_ShowGraphDirect(RVGraphHandle graph, const RVPixels*, const RVPixels* device, int32_t x,
                            int32_t y, int32_t width, int32_t height) {
    return show(graph, device, {x, y, x + width, y + height}, &ShownGraph::showDirect);
}

int32_t BGR_UpdateGraph(RVGraphHandle graph, const RVPixels*) {
    return onShownGraph(graph, -1, [](ShownGraph& shown) { return pictureOf(shown), 0; });
}

int32_t BGR_Clipboard(RVGraphHandle graph) {
    return onShownGraph(graph, -1, [](ShownGraph& shown) {
        const Size size{shown.graph.width(), shown.graph.height()};
        if (size.width < 1 || size.height < 1) return -1;
        RasterCanvas canvas(size);
        shown.show(canvas, {0, 0, size.width, size.height});
        Clipboard::setPicture(canvas.image());
        return 0;
    });
}

int32_t BGR_GetClickedObject(RVGraphHandle graph, const RVPoint* point, int32_t* kind, int32_t* series,
                             int32_t* item) {
    return onShownGraph(graph, -1, [=](ShownGraph& shown) {
        if (!point || !kind || !series || !item) return -1;
        const GraphElement found = elementAt(shown, *point);
        storeKind(found.clicked, kind);
        *series = found.series;
        *item = found.point;
        return 0;
    });
}

int32_t BGR_GetPainterObject(RVGraphHandle graph, const RVPoint* point, int32_t* kind) {
    return onShownGraph(graph, -1, [=](ShownGraph& shown) {
        if (!point || !kind) return -1;
        storeKind(elementAt(shown, *point).painted, kind);
        return 0;
    });
}

int32_t BGR_InvertPainterObject(RVGraphHandle graph, const RVPixels* device, int32_t x, int32_t y,
                                int32_t kind) {
    return onShownGraph(graph, -1, [=](ShownGraph& shown) {
        if (kind == BGR_ON_PIE_LABEL) return 0;  // which has no outline
        if (kind < BGR_ON_TITLE || kind > BGR_ON_PIE_LABEL || !isDevice(device)) return -1;
        const auto outline = outlineOf(shown.graph, pictureOf(shown), static_cast<BGRElementKind>(kind));
        if (!outline) return -1;
        invert(*device, *outline, {x, y});
        return 0;
    });
}

const char16_t* BGR_GetClickedObjectTypeName(int32_t kind) {
    static constexpr const char16_t* names[] = {
        u"Graph",          u"Series",      u"Item",   u"Category",    u"Title",         u"Series Label",
        u"Category Label", u"Value Label", u"Legend", u"Series Axis", u"Category Axis", u"Value Axis",
    };
    static constexpr const char16_t* others[] = {u"Display Definition", u"Owner", u"None", u"Invalid"};
    constexpr auto firstOther = static_cast<int32_t>(BGRElementKind::DisplayDefinition);
    if (kind >= 0 && kind < static_cast<int32_t>(std::size(names))) return names[kind];
    if (kind >= firstOther && kind < firstOther + static_cast<int32_t>(std::size(others)))
        return others[kind - firstOther];
    return u"";
}
