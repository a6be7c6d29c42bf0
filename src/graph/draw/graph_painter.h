#pragma once

#include <array>
#include <numbers>
#include <optional>
#include <string>
#include <vector>

#include "graph/draw/axis_scale.h"
#include "graph/draw/graph_picture.h"
#include "graph/draw/text_expressions.h"
#include "graph/model/graph.h"

namespace rowvane {

// Makes the picture of a graph: finds the scales, divides the rectangle, then puts down axes, data, legend
// and texts. Its lengths are pixels of the device; lines have the thickness that they have on a screen.
class GraphPainter {
 public:
    // The device tells how wide texts are.
    GraphPainter(BGRGraph&, const Canvas& device);

    GraphPicture paint();

 private:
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
    // Where a text stands: turned around its middle.
    struct TextArea {
        PathPoint middle;
        double width, height, angle;
    };
    // Where an axis stands; the opposite ones add up to 3.
    enum class Side : std::uint8_t { Below, Left, Right, Above };
    struct SpacePoint {
        double x, y, z;
    };

    // --- layout.cpp
    bool layOut();
    void layOutTitle();
    void layOutLegend();
    bool layOutAxes();
    void turnRegions();
    bool layOutPie();
    // What titles, legend and plot leave free between them, more or less.
    int marginX() const { return static_cast<int>(graph_.width() * 0.08 + 0.5); }
    int marginY() const { return static_cast<int>(graph_.height() * 0.08 + 0.5); }
    // Names beside a pie are cut there, numbers left out when they are still wider.
    int pieLabelWidth() const { return region(Region::Chart).width / 4; }
    int widestPieLabel() const { return region(Region::Chart).width * 3 / 8; }
    int tickBandExtra(const BGRAxis& axis) const { return 3 * axis.majorTickLength / 2; }
    // With a room, of every n-th name, broken into lines of this length.
    Size largestTickLabel(BGRAxis&, int room = 0, int every = 1);
    int widthOfNumbers(BGRAxis&, int room);
    int hangingNames();
    int widestWord();  // in the names of the categories
    int layOutNames(double step);
    // For a label that doesn't touch the next, so far away.
    static int roomBeside(double apart, double lineHeight) {
        return static_cast<int>(apart - lineHeight / 3);
    }
    bool showsLegend() const;
    std::vector<int> measureLegend();
    Size arrangeLegend(int width);
    // Of an entry with so much room: the box and what is left for the text.
    double legendBoxWidth(double room) const { return std::min(graph_.width() / 25.0, room / 5); }
    double legendTextWidth(double room) const { return room - 1.7 * legendBoxWidth(room); }
    template <typename Measure>
    Size shrinkToFit(BGRTextKind, Measure, int Size::*extent, int most, int smallest = 0);

    // --- bar_geometry.cpp
    double barWidth(double length) const;
    double groupWidth(double length) const;
    double gapWidth(double length) const;
    double groupStep(double length) const { return groupWidth(length) + gapWidth(length); }
    int objectDepth() const;
    int barSeriesCount() const;

    // --- text_painter.cpp
    BGRText& look(BGRTextKind kind) { return looks_[static_cast<std::size_t>(kind)]; }
    const BGRText& look(BGRTextKind kind) const { return looks_[static_cast<std::size_t>(kind)]; }
    Label label(BGRTextKind);
    void measure(Label&) const;
    int lineHeight(BGRTextKind) const;
    static BGRTextKind tickText(const BGRAxis&);
    // Breaks a text between its words into so many lines of this length, and cuts what is still too long. A
    // number stays whole: half of one would be another.
    void fitLines(Label&, int length, int lines = 1) const;
    static bool mayBeCut(std::u16string_view text);
    // The way of every text into the picture: it stays inside the graph and off the texts that are there.
    // False when it has no place.
    bool addLabel(const Element&, const Label&, Point corner, TextPlace = TextPlace::Left);
    static bool overlap(const TextArea&, const TextArea&);
    void paintTitles();
    void paintTitle(BGRTextKind, Kind, BGRLayout::Region);

    // --- axis_painter.cpp
    void paintAxes();
    void paintMeasuringAxis(BGRAxis&, Side);
    void paintCategoryAxis(Side);
    void paintAxisLines(const BGRAxis&, Side);
    void addAxisLine(const BGRAxis&, BGRLineWord, PathPoint from, double fromZ, PathPoint to, double toZ,
                     Layer, double strength);
    void addGridLine(const BGRAxis&, BGRLineWord, bool isAcross, double along);
    void addMinorTicks(const BGRAxis&, const AxisTick&, Side, double line, double start, double end);
    void addTick(const BGRAxis&, BGRTickStyle, int length, Side, PathPoint at);
    void addTickLabel(const BGRAxis&, const Element&, Label&, Side, PathPoint at, double room);
    int labelInterval(const BGRAxis&, Size largest, double step, bool isAcross) const;
    int categoryInterval(double step, bool isAcross);
    double sideLine(Side) const;
    double shownLength(double length, Side) const;
    double categoryPosition(int number) const;
    double categoryStep() const;

    // --- bar_painter.cpp
    void paintBars();
    void paintStackedBars();
    void addBar(const Element&, const BGRAttributes&, double foot, double end, double side, double width);

    // --- line_painter.cpp
    void paintAreas();
    void paintLines(bool overlay);
    void paintScatter();
    void paintDropLines(int point, PathPoint, double z = 0);
    void addSymbol(const Element&, BGRSymbol, Color, PathPoint center, double size);
    double symbolSize() const;
    PathPoint pointPlace(int number, const BGRValue&) const;

    // --- pie_painter.cpp
    static constexpr double circle = 2 * std::numbers::pi;
    struct Slice {
        int point;
        double from, to;  // angles from the right downwards
        double pulled;    // out of the pie, in radii
        double middle() const { return (from + to) / 2; }
        double size() const { return to - from; }
        bool isCircle() const { return size() >= circle - 1e-9; }
    };
    std::vector<Slice> slicesOf(int series) const;
    static std::vector<SpacePoint> faceOf(const Slice&, PathPoint tip, double radius, double z);
    void addPieWalls(int series, std::vector<Slice>, double radius, double z, double depth);
    double pieRadius(double) const;
    void paintPie();
    void paintPie3D();
    struct PieLabel {
        Element element;
        double own;       // the angle at which lies what it tells of
        double share;     // how much of the circle that is
        PathPoint start;  // of the line that leads to it
        double z = 0, depth = 0;
        double angle = own;
        Label text = {};
        PathPoint anchor = {};
        Rect box = {};
    };
    void addPieLabel(PieLabel);
    // The angle at which a ring, which is a series among others, has its label.
    double ringLabelAngle(int series) const;
    void placePieLabel(PieLabel&) const;
    void paintPieLabels();
    void spreadPieLabels();
    SpacePoint aroundPie(const PieLabel&, double angle, double distance) const;
    PathPoint besidePie(const PieLabel&, double angle, double distance) const;

    // --- legend_painter.cpp
    std::vector<int> legendEntries() const;
    void paintLegend();
    void addLegendSample(const Element&, PathPoint center, double width, double height);

    // --- space_painter.cpp: 3D
    struct Rows {     // the series, one behind the other
        double body;  // how deep each is
        double step;
        double first;             // the front of the first one
        std::vector<int> places;  // of each series, from 0 at the front

        double front(int series) const { return first + places[static_cast<std::size_t>(series) - 1] * step; }
    };
    Rows seriesRows() const;
    std::vector<int> seriesFromTheFront() const;
    double plotDepth() const;
    void makeView();
    void fitView();
    // Then the axes stand at the other side.
    bool isSeenFromBelow() const { return graph_.is3D && graph_.elevation < 0; }
    bool isSeenFromLeft() const { return graph_.is3D && graph_.rotation > 0; }
    void paintWalls();
    void paintSeriesAxis();
    void paintBars3D();
    void paintRibbons(bool overlay);
    void paintAreas3D();
    void addArea(const Element&, const BGRAttributes&, std::vector<SpacePoint> edge, double foot,
                 double depth);
    void addPointLines(int series, double z, double foot);
    void addBox(const Element&, const BGRAttributes&, PathPoint corner, PathPoint opposite, double z,
                double depth);
    // A face of a body, unless it looks away. Its corners run clockwise for those who see it.
    bool addBodyFace(const Element&, const std::vector<SpacePoint>&, const Brush&);
    // Whether the wall behind an edge of a face looks at us. The corners run clockwise.
    bool seesWall(const SpacePoint& from, const SpacePoint& to, double depth) const;
    // The walls behind the edge of a face, those that can be seen; each stretch is one shape.
    void addRim(const Element&, const std::vector<SpacePoint>& face, double depth, const Brush&);
    Brush lightBrushOf(const BGRAttributes&) const;
    // Of a piece of a ribbon or the top of an area: the steeper it falls, the deeper it lies in the shade.
    Brush topBrushOf(const BGRAttributes&, const Brush& lit, PathPoint from, PathPoint to) const;

    // --- What they share
    Brush brushOf(const BGRAttributes&) const;
    Brush shadeBrushOf(const BGRAttributes&) const;
    Stroke strokeOf(BGRLineWord, Color, double usualWidth) const;
    Color background() const;
    Color mixed(Color, Color, double share) const;
    // A shape of flat faces; its edges leave no seam to its neighbours.
    void addFace(Layer, const Element&, const std::vector<PathPoint>&, const Brush&);
    PathPoint at(double x, double y, double z = 0) const { return picture_.view.project(x, y, z); }
    const BGRLayout::Region& region(Region which) const { return picture_.layout[which]; }
    BGRLayout::Region& region(Region which) { return picture_.layout[which]; }
    static constexpr int mostLines = 3;  // of a title or a name
    // Where a value lies along the plot.
    double valuePosition(const BGRValue&) const;
    double basePosition() const;

    BGRGraph& graph_;
    const Canvas& device_;
    const double scale_;  // device pixels for one of a screen
    GraphTexts texts_;
    std::array<BGRText, textKindCount> looks_;  // with the sizes that fit
    GraphPicture picture_;
    struct LegendColumn {
        double start;  // of the entries, from the left edge of the legend
        double room;
    };
    std::vector<LegendColumn> legendColumns_;
    int legendRows_ = 1;
    std::vector<PieLabel> pieLabels_;
    std::vector<TextArea> taken_;
};

}  // namespace rowvane
