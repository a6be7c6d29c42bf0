#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "graph/draw/graph_number.h"
#include "graph/draw/graph_picture.h"
#include "graph/model/graph.h"
#include "platform/draw/image.h"

namespace rowvane {

// A graph and its last picture. As long as the graph doesn't change, it is shown by copying this picture.
class ShownGraph {
 public:
    explicit ShownGraph(BGRGraph shown) : graph(std::move(shown)) {}
    // The copy of a graph has no picture yet.
    ShownGraph(const ShownGraph& other) : graph(other.graph) { graph.dirty = true; }

    // Draws the graph on a screen. The graph gets the size of `place`.
    void show(Canvas&, const Rect& place);
    // Draws the graph as lines and text instead of pixels, for paper and metafiles.
    void showDirect(Canvas&, const Rect& place);

    // Returns the picture for such a device, and draws it if necessary.
    const GraphPicture& picture(const Canvas& device);
    void forgetPicture();

    BGRGraph graph;
    GraphNumber number;
    std::function<void()> repaintReport;  // repaints the graph in its report; empty for other graphs

    // An object that other code attaches to the graph. The graph owns it.
    struct Companion {
        virtual ~Companion() = default;
        // Applies pending changes to the graph. It is called before the graph is drawn.
        virtual void update(BGRGraph&) = 0;
    };
    std::unique_ptr<Companion> companion;

 private:
    std::optional<GraphPicture> picture_;
    DeviceFacts device_;  // device for which the picture was made
    Image image_;         // empty until the picture has been drawn
    double scale_ = 1;    // pixels of the image per pixel of the graph
};

}  // namespace rowvane
