#include "graph/draw/plot_painter.h"

namespace rowvane {

void PlotPainter::paint() {
    if (graph_.is3D) {
        makeView(plotDepth(), true);
        fitView();
    }
    paintAxes();
    paintTitles();
    switch (graph_.baseType()) {
        case BGRBaseType::Area:
            graph_.is3D ? paintAreas3D() : paintAreas();
            break;
        case BGRBaseType::Line:
            graph_.is3D ? paintRibbons(false) : paintLines(false);
            break;
        case BGRBaseType::Scatter:
            paintScatter();
            break;
        default:
            graph_.is3D ? paintBars3D() : graph_.isStacked ? paintStackedBars() : paintBars();
    }
    if (barSeriesCount() < graph_.seriesCount()) graph_.is3D ? paintRibbons(true) : paintLines(true);
}

double PlotPainter::valuePosition(const BGRValue& value, Overflow overflow) const {
    const BGRLayout::Region& plot = region(Region::Plot);
    const auto position = overflow == Overflow::Clamp ? positionOf : truePositionOf;
    return graph_.baseType() == BGRBaseType::Bar ? position(graph_.valueAxis(), value, plot.x, plot.right())
                                                 : position(graph_.valueAxis(), value, plot.bottom(), plot.y);
}

// Returns the position at which bars begin: 0, or the end of the axis that is nearest to it.
double PlotPainter::basePosition() const {
    const BGRAxis& axis = graph_.valueAxis();
    const BGRLayout::Region& plot = region(Region::Plot);
    const bool isBar = graph_.baseType() == BGRBaseType::Bar;
    const double start = isBar ? plot.x : plot.bottom(), end = isBar ? plot.right() : plot.y;
    if (isMoment(axis.dataType)) return start;
    return originOf(axis, start, end).value_or(axis.toScale(axis.maximum) < 0 ? end : start);
}

}  // namespace rowvane
