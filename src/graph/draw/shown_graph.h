#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "graph/draw/graph_number.h"
#include "graph/draw/graph_picture.h"
#include "graph/model/graph.h"
#include "platform/draw/image.h"

namespace rowvane {

// A graph and the picture that it last had. Showing a graph again that hasn't changed only copies its
// picture.
class ShownGraph {
 public:
    explicit ShownGraph(BGRGraph shown) : graph(std::move(shown)) {}
    // A copy of the graph has no picture yet.
    ShownGraph(const ShownGraph& other) : graph(other.graph) { graph.dirty = true; }

    // Into a place on a screen. The graph takes its size.
    void show(Canvas&, const Rect& place);
    // The same as lines and letters, for paper and records.
    void showDirect(Canvas&, const Rect& place);

    // As it is or would be drawn on such a device.
    const GraphPicture& picture(const Canvas& device);
    void forgetPicture();

    BGRGraph graph;
    GraphNumber number;
    std::function<void()> repaintReport;  // where a report shows it; else empty

    // What belongs to the graph and ends with it, though others know what it is.
    struct Companion {
        virtual ~Companion() = default;
        // Lets what was changed in it reach the graph, before that is shown.
        virtual void update(BGRGraph&) = 0;
    };
    std::unique_ptr<Companion> companion;

 private:
    std::optional<GraphPicture> picture_;
    DeviceFacts device_;  // for which it was made
    Image image_;         // empty until the picture was drawn
    double scale_ = 1;    // pixels of the image for one of the graph
};

}  // namespace rowvane
