#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

#include "graph/draw/graph_picture.h"
#include "graph/draw/text_expressions.h"
#include "graph/model/graph.h"

namespace rowvane {

// The graph and its picture while that is made. Lengths are pixels of the device; lines have the thickness
// that they have on a screen.
struct GraphSheet {
    // Where a text stands: turned around its middle.
    struct TextArea {
        PathPoint middle;
        double width, height, angle;
    };

    // The device tells how wide texts are.
    GraphSheet(BGRGraph&, const Canvas& device);

    BGRGraph& graph;
    const Canvas& device;
    const double scale;  // device pixels for one of a screen
    GraphTexts texts;
    std::array<BGRText, textKindCount> looks;  // with the sizes that fit
    GraphPicture picture;
    std::vector<TextArea> taken;  // by texts
};

// What those who paint a part of a graph have in common: texts, colours, marks and bodies.
class PartPainter {
 public:
    explicit PartPainter(GraphSheet& sheet)
        : graph_(sheet.graph),
          device_(sheet.device),
          scale_(sheet.scale),
          texts_(sheet.texts),
          picture_(sheet.picture),
          sheet_(sheet) {}

 protected:
    using Element = GraphElement;
    using Kind = BGRElementKind;
    using Layer = GraphPicture::Layer;
    using Region = BGRLayoutRegion;

    // A text as it will stand there.
    struct Label {
        std::u16string text;
        std::shared_ptr<const RealFont> font;
        TextStyle style;
        Size block;  // of the text before it is turned
        Size size;   // what it covers then
        bool isEmpty() const { return text.empty() || size.width <= 0; }
        int escapement() const { return isEmpty() ? 0 : style.font->description().escapement; }
    };
    struct SpacePoint {
        double x, y, z;
    };

    // --- Places
    const BGRLayout::Region& region(Region which) const { return picture_.layout[which]; }
    BGRLayout::Region& region(Region which) { return picture_.layout[which]; }
    // What titles, legend and plot leave free between them, more or less.
    int marginX() const { return static_cast<int>(graph_.width() * 0.08 + 0.5); }
    int marginY() const { return static_cast<int>(graph_.height() * 0.08 + 0.5); }
    PathPoint at(double x, double y, double z = 0) const { return picture_.view.project(x, y, z); }

    // --- text_painter.cpp
    static constexpr int mostLines = 3;       // of a title or a name
    static constexpr int mostMeasured = 500;  // texts of a kind: as many as anybody can tell apart
    BGRText& look(BGRTextKind kind) { return sheet_.looks[static_cast<std::size_t>(kind)]; }
    const BGRText& look(BGRTextKind kind) const { return sheet_.looks[static_cast<std::size_t>(kind)]; }
    Label label(BGRTextKind);
    void measure(Label&) const;
    int lineHeight(BGRTextKind) const;
    // Makes texts smaller until their width or height fits, as long as people can read them. Answers their
    // size.
    Size shrinkToFit(BGRTextKind, const std::function<Size()>& measure, int Size::*extent, int most,
                     int smallest = 0);
    // Breaks a text between its words into so many lines of this length, and cuts what is still too long. A
    // number stays whole: half of one would be another.
    void fitLines(Label&, int length, int lines = 1) const;
    static bool mayBeCut(std::u16string_view text);
    // The way of every text into the picture: it stays inside the graph and off the texts that are there.
    // False when it has no place.
    bool addLabel(const Element&, const Label&, Point corner, TextPlace = TextPlace::Left);
    void paintTitle(BGRTextKind, Kind, BGRLayout::Region);

    // --- Colours
    Color background() const;
    static Color mixed(Color, Color, double share);
    static Brush brushOf(const BGRAttributes&);
    static Brush shadeBrushOf(const BGRAttributes&);
    static Brush lightBrushOf(const BGRAttributes&);
    Stroke strokeOf(BGRLineWord, Color, double usualWidth) const;

    // --- Marks and faces
    void addSymbol(const Element&, BGRSymbol, Color, PathPoint center, double size);
    double symbolSize() const;
    // A shape of flat faces; its edges leave no seam to its neighbours.
    void addFace(Layer, const Element&, const std::vector<PathPoint>&, const Brush&);

    // --- Bodies
    struct Rows {     // the series, one behind the other
        double body;  // how deep each is
        double step;
        double first;             // the front of the first one
        std::vector<int> places;  // of each series, from 0 at the front

        double front(int series) const { return first + places[static_cast<std::size_t>(series) - 1] * step; }
    };
    Rows seriesRows(double depth) const;
    std::vector<int> seriesFromTheFront() const;
    // A face of a body, unless it looks away. Its corners run clockwise for those who see it.
    bool addBodyFace(const Element&, const std::vector<SpacePoint>&, const Brush&);
    // Whether the wall behind an edge of a face looks at us. The corners run clockwise.
    bool seesWall(const SpacePoint& from, const SpacePoint& to, double depth) const;
    // The walls behind the edge of a face, those that can be seen; each stretch is one shape.
    void addRim(const Element&, const std::vector<SpacePoint>& face, double depth, const Brush&);
    void makeView(double depth, bool fitsPlot);

    BGRGraph& graph_;
    const Canvas& device_;
    const double scale_;
    GraphTexts& texts_;
    GraphPicture& picture_;

 private:
    GraphSheet& sheet_;
};

}  // namespace rowvane
