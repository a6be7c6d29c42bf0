#include "graph/draw/part_painter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/attributes/colors.h"

namespace rowvane {

GraphSheet::GraphSheet(BGRGraph& shown, const Canvas& measuring)
    : graph(shown), device(measuring), scale(device.device().dotsPerInchY / 96.0), texts(graph) {
    for (int kind = 0; kind < textKindCount; ++kind)
        textStyles[static_cast<std::size_t>(kind)] = *graph.text(static_cast<BGRTextKind>(kind));
}

// --- Colors

Color PartPainter::background() const {
    const RVColor color = resolveColor(graph_.attributes.background);
    return isTransparent(color) ? 0xFFFFFF : rgbOf(color);
}

Color PartPainter::mixed(Color a, Color b, double share) {
    Color result = 0;
    for (int shift : {0, 8, 16}) {
        const double from = a >> shift & 0xFF, to = b >> shift & 0xFF;
        result |= static_cast<Color>(from + (to - from) * share + 0.5) << shift;
    }
    return result;
}

// Returns a brush in the foreground color. A hatch is drawn over it in the background color.
Brush PartPainter::brushOf(const BGRAttributes& attributes) {
    constexpr Brush::Hatch hatches[] = {Brush::Hatch::Horizontal, Brush::Hatch::Vertical,
                                        Brush::Hatch::Falling,    Brush::Hatch::Rising,
                                        Brush::Hatch::Cross,      Brush::Hatch::DiagonalCross};
    const Color color = rgbOf(resolveColor(attributes.foreground));
    if (attributes.fill < 1 || attributes.fill > static_cast<int>(std::size(hatches)))
        return {.color = color};
    return {.style = Brush::Style::Hatch,
            .color = rgbOf(resolveColor(attributes.background)),
            .hatch = hatches[attributes.fill - 1],
            .gaps = color};
}

Brush PartPainter::shadeBrushOf(const BGRAttributes& attributes) {
    BGRAttributes shaded = attributes;
    shaded.foreground = attributes.shade;
    return brushOf(shaded);
}

Brush PartPainter::lightBrushOf(const BGRAttributes& attributes) {
    Brush brush = brushOf(attributes);
    if (brush.style == Brush::Style::Solid) brush.color = mixed(brush.color, 0xFFFFFF, 0.35);
    return brush;
}

Stroke PartPainter::strokeOf(BGRLineWord word, Color color, double usualWidth) const {
    if (!isDrawn(word)) return {};
    static constexpr Pen::Style styles[] = {Pen::Style::Solid, Pen::Style::Dash, Pen::Style::Dot,
                                            Pen::Style::DashDot, Pen::Style::DashDotDot};
    const auto style = static_cast<std::size_t>(styleOf(word));
    const double width = widthOf(word) > 0 ? widthOf(word) : usualWidth;
    return {.width = width * scale_,
            .color = color,
            .style = style < std::size(styles) ? styles[style] : Pen::Style::Solid};
}

void PartPainter::addFace(Layer layer, const Element& element, const std::vector<PathPoint>& corners,
                          const Brush& brush) {
    if (corners.size() < 3) return;
    GraphShape face{.element = element, .inside = brush};
    for (const PathPoint& corner : corners)
        &corner == corners.data() ? face.path.moveTo(corner.x, corner.y)
                                  : face.path.lineTo(corner.x, corner.y);
    face.path.close();
    if (brush.style == Brush::Style::Solid) face.outline = {.width = 0.6 * scale_, .color = brush.color};
    picture_.add(layer, std::move(face));
}

double PartPainter::symbolSize() const {
    constexpr double smallest = 3;  // the smallest size at which shapes can be distinguished
    return std::max((graph_.width() + graph_.height()) / 100.0, smallest);
}

void PartPainter::addSymbol(const Element& element, BGRSymbol symbol, Color color, PathPoint center,
                            double size) {
    if (symbol < 1 || symbol > lastSymbol) return;
    enum class Form : std::uint8_t { Box, Cross, Star, Up, Down, Circle, Diamond, Plus };
    struct Look {
        Form form;
        bool isHollow;
    };
    static constexpr Look textStyles[lastSymbol] = {
        {Form::Box, true},   {Form::Cross, false}, {Form::Star, false},    {Form::Up, true},
        {Form::Down, true},  {Form::Circle, true}, {Form::Diamond, true},  {Form::Box, false},
        {Form::Down, false}, {Form::Up, false},    {Form::Diamond, false}, {Form::Circle, false},
        {Form::Plus, false}};
    const auto [form, isHollow] = textStyles[symbol - 1];
    const double half = size / 2, x = center.x, y = center.y;
    const Rect box{static_cast<int>(std::floor(x - half)), static_cast<int>(std::floor(y - half)),
                   static_cast<int>(std::ceil(x + half)), static_cast<int>(std::ceil(y + half))};
    GraphShape mark{.element = element, .inside = {.color = isHollow ? background() : color}, .box = box};
    mark.outline = {.width = size * 0.17, .color = color};
    const double inner = half - mark.outline.width / 2;
    Path& path = mark.path;
    const auto corners = [&](std::initializer_list<PathPoint> points) {
        for (const PathPoint& point : points)
            &point == points.begin() ? path.moveTo(x + point.x * inner, y + point.y * inner)
                                     : path.lineTo(x + point.x * inner, y + point.y * inner);
        path.close();
    };
    // Adds lines through the center, at equal angles.
    const auto rays = [&](int count, double turn) {
        for (int i = 0; i < count; ++i) {
            const double angle = turn + i * std::numbers::pi / count;
            path.moveTo(x - std::cos(angle) * inner, y - std::sin(angle) * inner);
            path.lineTo(x + std::cos(angle) * inner, y + std::sin(angle) * inner);
        }
        mark.inside = noBrush;
        mark.outline.width = size * 0.25;
    };
    switch (form) {
        case Form::Box:
            corners({{-0.85, -0.85}, {0.85, -0.85}, {0.85, 0.85}, {-0.85, 0.85}});
            break;
        case Form::Diamond:
            corners({{0, -1.05}, {1.05, 0}, {0, 1.05}, {-1.05, 0}});
            break;
        case Form::Up:
            corners({{0, -1}, {1.05, 0.8}, {-1.05, 0.8}});
            break;
        case Form::Down:
            corners({{0, 1}, {1.05, -0.8}, {-1.05, -0.8}});
            break;
        case Form::Circle:
            path.ellipse(center, inner, inner);
            break;
        case Form::Cross:
            rays(2, std::numbers::pi / 4);
            break;
        case Form::Plus:
            rays(2, 0);
            break;
        case Form::Star:
            rays(3, std::numbers::pi / 2);
            break;
    }
    picture_.add(Layer::Marks, std::move(mark));
}

// --- Bodies

void PartPainter::makeView(double depth, bool fitsPlot) {
    const BGRLayout::Region& chart = region(Region::Chart);
    picture_.view = BGRViewTransform({.width = double(chart.width),
                                      .height = double(chart.height),
                                      .depth = depth,
                                      .center = picture_.layout.plotCenter,
                                      .elevation = graph_.elevation,
                                      .rotation = graph_.rotation,
                                      .perspective = graph_.perspective,
                                      .fitsPlot = fitsPlot});
}

bool PartPainter::addBodyFace(const Element& element, const std::vector<SpacePoint>& corners,
                              const Brush& brush) {
    std::vector<PathPoint> outline;
    for (const SpacePoint& corner : corners) outline.push_back(at(corner.x, corner.y, corner.z));
    double area = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const PathPoint &a = outline[i], &b = outline[(i + 1) % outline.size()];
        area += a.x * b.y - b.x * a.y;
    }
    if (area <= 0) return false;
    addFace(Layer::Bodies, element, outline, brush);
    return true;
}

bool PartPainter::isWallVisible(const SpacePoint& from, const SpacePoint& to, double depth) const {
    const PathPoint a = at(from.x, from.y, from.z), b = at(to.x, to.y, to.z),
                    behind = at(from.x, from.y, from.z + depth);
    return (behind.x - a.x) * (b.y - a.y) - (behind.y - a.y) * (b.x - a.x) > 0;
}

void PartPainter::addRim(const Element& element, const std::vector<SpacePoint>& face, double depth,
                         const Brush& brush) {
    const std::size_t count = face.size();
    const auto isVisible = [&](std::size_t i) {
        return isWallVisible(face[i % count], face[(i + 1) % count], depth);
    };
    // Begin at the first wall after a hidden one, so that no row of adjacent walls is split.
    std::size_t start = 0;
    while (start < count && !(isVisible(start) && !isVisible(start + count - 1))) ++start;
    if (start == count) return;
    for (std::size_t i = 0; i < count;) {
        if (!isVisible(start + i)) {
            ++i;
            continue;
        }
        std::vector<PathPoint> outline, lower;
        for (;; ++i) {
            const SpacePoint& corner = face[(start + i) % count];
            outline.push_back(at(corner.x, corner.y, corner.z));
            lower.push_back(at(corner.x, corner.y, corner.z + depth));
            if (i == count || !isVisible(start + i)) break;
        }
        outline.insert(outline.end(), lower.rbegin(), lower.rend());
        addFace(Layer::Bodies, element, outline, brush);
    }
}

PartPainter::Rows PartPainter::seriesRows(double depth) const {
    const int series = std::max(graph_.seriesCount(), 1);
    const double body = depth / ((series + 1) * graph_.gap + series);
    Rows rows{body, (graph_.gap + 1) * body, graph_.gap * body,
              std::vector<int>(static_cast<std::size_t>(graph_.seriesCount()))};
    int place = 0;
    for (int number : seriesFromTheFront()) rows.places[static_cast<std::size_t>(number) - 1] = place++;
    return rows;
}

// Returns the numbers of the series from front to back. Overlays are in front.
std::vector<int> PartPainter::seriesFromTheFront() const {
    std::vector<int> numbers;
    for (const bool overlay : {true, false})
        for (int number = 1; number <= graph_.seriesCount(); ++number)
            if (graph_.series(number)->isOverlay == overlay) numbers.push_back(number);
    return numbers;
}

}  // namespace rowvane
