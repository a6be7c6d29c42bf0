#include "graph/draw/graph_painter.h"

#include "core/attributes/colors.h"

namespace rowvane {

GraphPainter::GraphPainter(BGRGraph& graph, const Canvas& device)
    : graph_(graph), device_(device), scale_(device.device().dotsPerInchY / 96.0), texts_(graph) {
    for (int kind = 0; kind < textKindCount; ++kind)
        looks_[static_cast<std::size_t>(kind)] = *graph.text(static_cast<BGRTextKind>(kind));
}

GraphPicture GraphPainter::paint() {
    const double width = graph_.width(), height = graph_.height();
    GraphShape ground;
    ground.path.rectangle(0, 0, width, height);
    ground.inside = {.color = background()};
    if (!isTransparent(graph_.attributes.background)) picture_.add(Layer::Ground, std::move(ground));
    if (graph_.border) {
        GraphShape frame{
            .outline = {.width = scale_, .color = rgbOf(resolveColor(graph_.attributes.foreground))}};
        frame.path.rectangle(scale_ / 2, scale_ / 2, width - scale_ / 2, height - scale_ / 2);
        picture_.add(Layer::Ground, std::move(frame));
    }

    for (BGRAxisKind kind : {BGRAxisKind::Series, BGRAxisKind::Category, BGRAxisKind::Value}) {
        graph_.axis(kind)->majorTickLength = graph_.height() / 75;
        graph_.axis(kind)->minorTickLength = graph_.height() / 150;
    }
    scaleAxes(graph_);
    const bool fits = layOut();
    paintTitle(BGRTextKind::Title, Kind::Title, region(Region::Title));
    paintLegend();
    if (!fits || graph_.slotCount() == 0) return std::move(picture_);

    makeView();
    const BGRBaseType base = graph_.baseType();
    if (base != BGRBaseType::Pie) {
        paintAxes();
        paintTitles();
    }
    switch (base) {
        case BGRBaseType::Area:
            graph_.is3D ? paintAreas3D() : paintAreas();
            break;
        case BGRBaseType::Bar:
        case BGRBaseType::Column:
            graph_.is3D ? paintBars3D() : graph_.isStacked ? paintStackedBars() : paintBars();
            break;
        case BGRBaseType::Line:
            graph_.is3D ? paintRibbons(false) : paintLines(false);
            break;
        case BGRBaseType::Pie:
            graph_.is3D ? paintPie3D() : paintPie();
            break;
        case BGRBaseType::Scatter:
            paintScatter();
            break;
    }
    if (barSeriesCount() < graph_.seriesCount()) graph_.is3D ? paintRibbons(true) : paintLines(true);
    return std::move(picture_);
}

Color GraphPainter::background() const {
    const RVColor color = resolveColor(graph_.attributes.background);
    return isTransparent(color) ? 0xFFFFFF : rgbOf(color);
}

Color GraphPainter::mixed(Color a, Color b, double share) const {
    Color result = 0;
    for (int shift : {0, 8, 16}) {
        const double from = a >> shift & 0xFF, to = b >> shift & 0xFF;
        result |= static_cast<Color>(from + (to - from) * share + 0.5) << shift;
    }
    return result;
}

// Hatches are drawn in the background colour of the element over its own.
Brush GraphPainter::brushOf(const BGRAttributes& attributes) const {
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

Brush GraphPainter::shadeBrushOf(const BGRAttributes& attributes) const {
    BGRAttributes shaded = attributes;
    shaded.foreground = attributes.shade;
    return brushOf(shaded);
}

Stroke GraphPainter::strokeOf(BGRLineWord word, Color color, double usualWidth) const {
    if (!isDrawn(word)) return {};
    static constexpr Pen::Style styles[] = {Pen::Style::Solid, Pen::Style::Dash, Pen::Style::Dot,
                                            Pen::Style::DashDot, Pen::Style::DashDotDot};
    const auto style = static_cast<std::size_t>(styleOf(word));
    const double width = widthOf(word) > 0 ? widthOf(word) : usualWidth;
    return {.width = width * scale_,
            .color = color,
            .style = style < std::size(styles) ? styles[style] : Pen::Style::Solid};
}

void GraphPainter::addFace(Layer layer, const Element& element, const std::vector<PathPoint>& corners,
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

double GraphPainter::valuePosition(const BGRValue& value) const {
    const BGRLayout::Region& plot = region(Region::Plot);
    return graph_.baseType() == BGRBaseType::Bar
               ? positionOf(graph_.valueAxis(), value, plot.x, plot.right())
               : positionOf(graph_.valueAxis(), value, plot.bottom(), plot.y);
}

// Where bars begin: at 0, or at the end of the axis that is nearest to it.
double GraphPainter::basePosition() const {
    const BGRAxis& axis = graph_.valueAxis();
    const BGRLayout::Region& plot = region(Region::Plot);
    const bool isBar = graph_.baseType() == BGRBaseType::Bar;
    const double start = isBar ? plot.x : plot.bottom(), end = isBar ? plot.right() : plot.y;
    if (isMoment(axis.dataType)) return start;
    return originOf(axis, start, end).value_or(axis.toScale(axis.maximum) < 0 ? end : start);
}

}  // namespace rowvane
