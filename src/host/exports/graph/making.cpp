#include <memory>
#include <mutex>
#include <unordered_map>

#include "host/api_frame.h"
#include "host/exports/graph/records.h"
#include "host/graph_frame.h"

// Creating, copying and destroying graphs.

using namespace rowvane;

namespace {

// The graphs that host programs have created. The graphs of reports belong to the reports.
struct OwnGraphs {
    std::mutex mutex;
    std::unordered_map<RVGraphHandle, std::unique_ptr<ShownGraph>> all;
};
OwnGraphs& ownGraphs() {
    static OwnGraphs only;
    return only;
}
thread_local RVGraphHandle lastGraph = nullptr;

RVGraphHandle keep(BGRGraph graph) {
    auto shown = std::make_unique<ShownGraph>(std::move(graph));
    const RVGraphHandle handle = handleOf(*shown);
    std::lock_guard lock(ownGraphs().mutex);
    ownGraphs().all.emplace(handle, std::move(shown));
    return lastGraph = handle;
}

BGRGraph graphOf(const BGRGraphDescription& from) {
    BGRGraph graph(from.width, from.height);
    graph.attributes.foreground = resolveColor(from.color);
    graph.attributes.shade = resolveColor(from.shadeColor);
    graph.attributes.background = resolveColor(from.backColor);
    if (from.useDefaults) return graph;
    graph.setType(static_cast<BGRGraphType>(from.graphType));
    graph.border = from.border != 0;
    graph.legend = static_cast<BGRLegendLocation>(from.legend);
    graph.setOverlap(from.overlap);
    graph.setGap(from.gap);
    graph.setElevation(from.elevation);
    graph.setRotation(from.rotation);
    graph.setPerspective(from.perspective);
    graph.setDepth(from.depth);
    graph.plotsNulls = from.plotNulls != 0;
    graph.title = textOf(from.title);
    setDisplayAttributes(graph, *graph.text(BGRTextKind::Legend), from.legendText);
    setDisplayAttributes(graph, *graph.text(BGRTextKind::Title), from.titleText);
    setDisplayAttributes(graph, *graph.text(BGRTextKind::PieLabels), from.pieText);
    setAxisValues(graph, graph.seriesAxis(), from.seriesAxis);
    setAxisValues(graph, graph.categoryAxis(), from.categoryAxis);
    setAxisValues(graph, graph.valueAxis(), from.valueAxis);
    graph.setCategorySort(static_cast<BGRSortMode>(from.categorySort));
    graph.setSeriesSort(static_cast<BGRSortMode>(from.seriesSort));
    return graph;
}

bool isGraphType(int32_t type) {
    return type >= 0 && type < graphTypeCount;
}

}  // namespace

RVGraphHandle BGR_CreateGraph(void*, void*, RVHandle, int32_t width, int32_t height) {
    return guarded([=] { return width < 0 || height < 0 ? nullptr : keep(BGRGraph(width, height)); });
}

RVGraphHandle BGR_ReCreateGraph(void*, void*, const BGRGraphDescription* description) {
    return guarded([=]() -> RVGraphHandle {
        const bool isGood = description && description->width >= 0 && description->height >= 0 &&
                            (description->useDefaults || isGraphType(description->graphType));
        return isGood ? keep(graphOf(*description)) : nullptr;
    });
}

RVGraphHandle BGR_CopyGraph(RVGraphHandle graph) {
    return onGraph(graph, RVGraphHandle(), [](const BGRGraph& source) { return keep(source); });
}

RVGraphHandle BGR_CopyGraphAcrossStorage(RVGraphHandle graph, void*, void*) {
    return BGR_CopyGraph(graph);
}

int32_t BGR_DestroyGraph(RVGraphHandle graph) {
    std::lock_guard lock(ownGraphs().mutex);
    return ownGraphs().all.erase(graph) == 1 ? 0 : -1;
}

RVGraphHandle BGR_GetLastGraph() {
    return lastGraph;
}

int32_t BGR_Init(void*) {
    return 0;
}

int32_t BGR_ForceNoCoprocessor(int32_t) {
    return 0;
}

int32_t BGR_DumpStorage(RVGraphHandle, int32_t) {
    return 0;
}
