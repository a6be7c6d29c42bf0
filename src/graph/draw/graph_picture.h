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

// The parts into which a graph's rectangle is divided, in its own pixels.
enum class BGRLayoutRegion : std::uint8_t {
    Title,
    Legend,
    Chart,  // all that title and legend leave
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

// What a shape stands for, told to those who point at it.
struct GraphElement {
    BGRElementKind clicked = BGRElementKind::None;
    BGRElementKind painted = BGRElementKind::None;  // for those who want to change how it looks
    int series = 0, point = 0;                      // 0: none
};

struct GraphShape {
    struct Label {
        std::shared_ptr<const RealFont> font;  // that of the style
        TextStyle style;
        std::u16string text;
        Rect box;  // what the text covers
        TextPlace place = TextPlace::Left;
    };

    void draw(Canvas&) const;
    bool contains(PathPoint) const;

    GraphElement element;
    Path path;
    Stroke outline;
    Brush inside = noBrush;
    std::optional<Rect> box;  // that people hit, whatever the path leaves free in it
    std::unique_ptr<const Label> label;  // of a text, which has no path
};

// A graph as shapes, ready for any canvas of the size and resolution for which it was made.
class GraphPicture {
 public:
    // What lies over what, from the ground up.
    enum class Layer : std::uint8_t { Ground, Bodies, Lines, Marks, Texts };

    void add(Layer layer, GraphShape shape) {
        layers_[static_cast<std::size_t>(layer)].push_back(std::move(shape));
    }
    void draw(Canvas&) const;
    const std::vector<GraphShape>& shapes(Layer layer) const {
        return layers_[static_cast<std::size_t>(layer)];
    }

    // The topmost shape at a point; null for none. See also hit_test.h.
    const GraphElement* elementAt(PathPoint) const;
    // What the text of an element covers; none when it has no text.
    std::optional<Rect> textBox(BGRElementKind) const;

    BGRLayout layout;
    BGRViewTransform view;

 private:
    std::array<std::vector<GraphShape>, 5> layers_;
};

}  // namespace rowvane
