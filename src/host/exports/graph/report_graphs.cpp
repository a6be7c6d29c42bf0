/*
 * Reaches the graphs inside a report control by name. A message to the control yields the handle,
 * a repaint goes through the view of the control's instance, and a hit test takes the mouse
 * position into the coordinates of the object before it asks the graph.
 */
#include "host/exports/graph/report_graphs.h"

#include "core/control_view.h"
#include "core/instance.h"
#include "host/api_frame.h"
#include "host/graph_frame.h"
#include "platform/text/text.h"
#include "platform/window/input.h"
#include "platform/window/update_region.h"

namespace rowvane {

RVGraphHandle findReportGraph(RVHandle control, const char16_t* name) {
    const std::intptr_t answer =
        rvSendMessage(control, RV_MSG_GRAPH, 0, reinterpret_cast<std::intptr_t>(name));
    const auto graph = reinterpret_cast<RVGraphHandle>(answer);
    // The answer is a bare number, so it passes as a handle only if findGraph knows it.
    return findGraph(graph) ? graph : nullptr;
}

void repaintReportGraph(RVHandle control, const char16_t* name) {
    askControl(control, [=](RVInstance& instance) {
        RVGob* object = instance.findObject(toLower(textOf(name)));
        if (!object || !instance.view) return 0;
        const WindowHandle window(instance.window);
        instance.view->objectChanged(*object, -1);
        updateWindow(window);
        return 0;
    });
}

std::int32_t elementAtPointer(RVHandle window, const char16_t* name, RVGraphHandle graph,
                              std::int32_t* series, std::int32_t* item) {
    const WindowHandle shown = windowOf(window);
    if (!isWindow(shown)) return -1;
    const Point mouse = screenToClient(shown, mousePosition());
    RVPoint point{mouse.x, mouse.y};
    // Without a name, the point stays in client coordinates of the window.
    if (name && rvClientToObject(window, name, &point, 0) < 0) return -1;
    std::int32_t kind = BGR_ON_GRAPH;
    return BGR_GetClickedObject(graph, &point, &kind, series, item) < 0 ? -1 : kind;
}

}  // namespace rowvane
