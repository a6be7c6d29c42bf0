#include <cmath>

#include "graph/draw/plot_painter.h"

namespace rowvane {

int PlotPainter::barSeriesCount() const {
    int count = 0;
    for (int i = 1; i <= graph_.seriesCount(); ++i) count += !graph_.series(i)->isOverlay;
    return count;
}

double PlotPainter::barWidth(double length) const {
    const double slots = graph_.slotCount(), series = std::max(barSeriesCount(), 1);
    if (slots == 0) return 0;
    const double gaps = (slots + 1) * graph_.gap;
    if (graph_.is3D || graph_.isStacked) return length / (gaps + slots);
    if (graph_.hasSolids) return length / (gaps + series * slots);
    return length / ((series - (series - 1) * graph_.overlap) * slots + gaps);
}

double PlotPainter::groupWidth(double length) const {
    // Use whole pixels, so that all bars look equally wide, unless bars are narrower than two pixels.
    const double width = barWidth(length), bar = width >= 2 ? std::floor(width) : width;
    const int series = std::max(barSeriesCount(), 1);
    if (graph_.is3D || graph_.isStacked) return bar;
    if (graph_.hasSolids) return series * bar;
    const double others = (1 - graph_.overlap) * (series - 1) * bar;
    return (width >= 2 ? std::ceil(others) : others) + bar;
}

double PlotPainter::gapWidth(double length) const {
    const int slots = graph_.slotCount();
    const double rest = length - slots * groupWidth(length);
    return rest <= 0.1 ? 0 : rest / (slots + 1);
}

int PlotPainter::objectDepth() const {
    const BGRBaseType base = graph_.baseType();
    if (!graph_.hasSolids || (base != BGRBaseType::Column && base != BGRBaseType::Bar)) return 0;
    const BGRLayout::Region& plot = region(Region::Plot);
    const double width = std::trunc(barWidth(base == BGRBaseType::Column ? plot.width : plot.height));
    return static_cast<int>(std::sqrt(width * width / 2)) / 2;
}

}  // namespace rowvane
