#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "graph/draw/view_transform.h"
#include "graph/model/graph_codes.h"
#include "platform/draw/canvas.h"
#include "platform/draw/path.h"
#include "platform/draw/text_layout.h"

namespace rowvane {

// The areas into which a graph is divided, in pixels of its device.
enum class BGRLayoutRegion : std::uint8_t {
    Title,
    Legend,
    Chart,  // everything except the title and the legend
    HorizontalTitle,
    VerticalTitle,
    SeriesTitle,
    HorizontalTicks,
    VerticalTicks,
    SeriesTicks,
    Plot,
};
struct BGRLayout {
    struct Region {
        int x = 0, y = 0, width = 0, height = 0;

        int right() const { return x + width; }
        int bottom() const { return y + height; }
        Rect rect() const { return {x, y, right(), bottom()}; }
    };

    Region& operator[](BGRLayoutRegion region) { return regions[static_cast<std::size_t>(region)]; }
    const Region& operator[](BGRLayoutRegion region) const {
        return regions[static_cast<std::size_t>(region)];
    }

    std::array<Region, 10> regions;
    int plotSize = 0;
    PathPoint plotCenter;
};

// The element of a graph to which a shape belongs, as reported to code that finds it at a point.
struct GraphElement {
    BGRElementKind clicked = BGRElementKind::None;
    BGRElementKind painted = BGRElementKind::None;  // whose appearance the shape shows
    int series = 0, point = 0;                      // 0: none
};

struct GraphShape {
    struct Label {
        std::shared_ptr<const RealFont> font;  // keeps the font of `style` alive
        TextStyle style;
        std::u16string text;
        Rect box;  // the area that the text covers
        TextPlace place = TextPlace::Left;
    };

    void draw(Canvas&) const;
    bool contains(PathPoint) const;

    GraphElement element;
    Path path;
    Stroke outline;
    Brush inside = noBrush;
    std::optional<Rect> box;             // the area that reacts to the mouse, if it differs from the path
    std::unique_ptr<const Label> label;  // set for texts, which have no path
};

// The drawing of a graph, as a list of shapes. Any canvas with the same size and resolution can show it.
class GraphPicture {
 public:
    // The order in which shapes are drawn. Later layers cover earlier ones.
    enum class Layer : std::uint8_t { Ground, Bodies, Lines, Marks, Texts };

    void add(Layer layer, GraphShape shape) {
        layers_[static_cast<std::size_t>(layer)].push_back(std::move(shape));
    }
    void draw(Canvas&) const;
    const std::vector<GraphShape>& shapes(Layer layer) const {
        return layers_[static_cast<std::size_t>(layer)];
    }

    // Returns the element of the topmost shape at a point, or null. `elementAt` in hit_test.h also finds
    // axes.
    const GraphElement* elementAt(PathPoint) const;
    // Returns the area of an element's text, if it has one.
    std::optional<Rect> textBox(BGRElementKind) const;

    BGRLayout layout;
    BGRViewTransform view;

 private:
    std::array<std::vector<GraphShape>, 5> layers_;
};

}  // namespace rowvane
