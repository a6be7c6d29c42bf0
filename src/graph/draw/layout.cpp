#include <algorithm>
#include <cmath>

#include "graph/draw/graph_painter.h"

namespace rowvane {

namespace {

// As many labels of an axis are measured as anybody can tell apart.
constexpr int mostMeasured = 500;
}  // namespace

template <typename Measure>
Size GraphPainter::shrinkToFit(BGRTextKind kind, Measure measure, int Size::*extent, int most, int smallest) {
    Size size = measure();
    if (!look(kind).autosize) return size;
    int& height = look(kind).font.height;
    while (size.*extent > most && std::abs(height) > smallest) {
        // Large steps first: texts may be much too long.
        const double share = std::max(0.5, double(most) / (size.*extent));
        const int next = static_cast<int>(std::abs(height) * share);
        const int smaller = std::clamp(next, smallest, std::abs(height) - 1);
        height = height < 0 ? -smaller : smaller;
        size = measure();
    }
    return size;
}

// Divides the rectangle. False when nothing is left for the data.
bool GraphPainter::layOut() {
    layOutTitle();
    layOutLegend();
    if (graph_.baseType() == BGRBaseType::Pie) return layOutPie();
    return layOutAxes();
}

void GraphPainter::layOutTitle() {
    const int marginX = static_cast<int>(graph_.width() * 0.08 + 0.5);
    const int marginY = static_cast<int>(graph_.height() * 0.08 + 0.5);
    const int width = graph_.width() - 2 * marginX;
    const Size size = shrinkToFit(
        BGRTextKind::Title, [&] { return label(BGRTextKind::Title).size; }, &Size::width, width);
    region(Region::Title) = {marginX, marginY / 5, width, size.height};
}

bool GraphPainter::showsLegend() const {
    if (graph_.legend == BGRLegendLocation::None) return false;
    return graph_.baseType() == BGRBaseType::Pie ? graph_.categoryCount() > 0 : graph_.seriesCount() > 1;
}

Size GraphPainter::largestLegendEntry() {
    const bool isPie = graph_.baseType() == BGRBaseType::Pie;
    const int count = isPie ? graph_.categoryCount() : graph_.seriesCount();
    Size largest;
    for (int i = 1; i <= std::min(count, mostMeasured); ++i) {
        isPie ? texts_.setCategory(i) : texts_.setSeries(i);
        const Size size = label(BGRTextKind::Legend).size;
        largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
    }
    return largest;
}

void GraphPainter::layOutLegend() {
    const int width = graph_.width(), height = graph_.height();
    const int thirdX = static_cast<int>(width * 0.08 + 0.5) / 3;
    const int marginY = static_cast<int>(height * 0.08 + 0.5), thirdY = marginY / 3;
    const int top = region(Region::Title).bottom() + thirdY;
    BGRLayout::Region& chart = region(Region::Chart);
    chart = {thirdX, top + thirdY, width - 2 * thirdX, height - 3 * thirdY - top};
    if (!showsLegend()) return;

    // Beside each other or below each other all should have their place, as long as people can read them.
    const int entries = graph_.baseType() == BGRBaseType::Pie ? graph_.categoryCount() : graph_.seriesCount();
    const bool isColumn =
        graph_.legend == BGRLegendLocation::Left || graph_.legend == BGRLegendLocation::Right;
    constexpr int smallestPoints = 6;
    const int smallest = smallestPoints * device_.device().dotsPerInchY / 72;
    const auto measure = [&] { return largestLegendEntry(); };
    const Size entry =
        isColumn
            ? shrinkToFit(BGRTextKind::Legend, measure, &Size::height,
                          (height - top - 6 * thirdY) * 10 / 11 / std::max(entries, 1), smallest)
            : shrinkToFit(BGRTextKind::Legend, measure, &Size::width,
                          static_cast<int>(legendTextWidth((width - 7.0 * thirdX) / std::max(entries, 1))),
                          smallest);
    const int lineHeight = entry.height + entry.height / 10;
    BGRLayout::Region& legend = region(Region::Legend);
    if (isColumn) {
        const bool isLeft = graph_.legend == BGRLegendLocation::Left;
        legend.width = std::min(width / 35 + width / 25 + entry.width + 4 * thirdX, width / 2);
        legend.height = static_cast<int>(
            std::min<std::int64_t>(5 * thirdY + std::int64_t{entries} * lineHeight, height - top - thirdY));
        legend.x = isLeft ? thirdX : width - 2 * thirdX - legend.width;
        legend.y = std::max((height - legend.height) / 2, top);
        chart.x = isLeft ? 2 * thirdX + legend.width : thirdX;
        chart.width = isLeft ? width - thirdX - chart.x : legend.x - 2 * thirdX;
        return;
    }
    const int least = 4 * thirdY;
    legend.height = lineHeight > least && lineHeight < height / 2 ? lineHeight : least;
    legend.x = 2 * thirdX;
    legend.width = width - 4 * thirdX;
    if (graph_.legend == BGRLegendLocation::Top) {
        legend.y = top + thirdY;
        chart.y = legend.bottom() + thirdY;
        chart.height = height - thirdY - chart.y;
    } else {
        legend.y = height - thirdY - legend.height;
        chart.height = legend.y - thirdY - chart.y;
    }
}

Size GraphPainter::largestTickLabel(BGRAxis& axis) {
    if (!isDrawn(axis.primaryLine)) return {};
    const auto kind =
        static_cast<BGRTextKind>(static_cast<int>(BGRTextKind::SeriesText) + static_cast<int>(axis.kind));
    Size largest;
    const auto measure = [&](int count, auto set) {
        const int step = std::max(1, count / mostMeasured);
        for (int i = 0; i < count; i += step) {
            set(i);
            const Size size = label(kind).size;
            largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
        }
    };
    if (isMeasuring(graph_, axis)) {
        const std::vector<AxisTick> ticks = ticksOf(axis);
        measure(static_cast<int>(ticks.size()),
                [&](int i) { texts_.setAxisValue(axis.kind, ticks[static_cast<std::size_t>(i)].value); });
    } else if (axis.kind == BGRAxisKind::Category) {
        measure(graph_.categoryCount(), [&](int i) { texts_.setCategory(i + 1); });
    } else {
        measure(graph_.seriesCount(), [&](int i) { texts_.setSeries(i + 1); });
    }
    return largest;
}

bool GraphPainter::layOutAxes() {
    const int width = graph_.width(), height = graph_.height();
    const int marginX = static_cast<int>(width * 0.08 + 0.5);
    const BGRBaseType base = graph_.baseType();
    const bool isBar = base == BGRBaseType::Bar;
    BGRLayout::Region& chart = region(Region::Chart);
    if (graph_.hasSolids) {
        region(Region::Plot) = chart;
        const int depth = objectDepth();
        chart = {chart.x, chart.y + depth, chart.width - depth, chart.height - depth};
    }
    if (chart.width < 1 || chart.height < 1) return false;

    const BGRTextKind across = isBar ? BGRTextKind::ValueLabel : BGRTextKind::CategoryLabel;
    const BGRTextKind up = isBar ? BGRTextKind::CategoryLabel : BGRTextKind::ValueLabel;
    BGRAxis &horizontal = graph_.horizontalAxis(), &vertical = graph_.verticalAxis();
    BGRAxis& series = graph_.seriesAxis();
    const int tickHeight =
        std::min(largestTickLabel(horizontal).height, height / 3) + tickBandExtra(horizontal);
    const int tickWidth = std::min(largestTickLabel(vertical).width, width / 3) + tickBandExtra(vertical);
    const int titleHeight = std::min(label(across).size.height, height / 3);
    const int titleWidth = std::min(label(up).size.width, width / 4);
    int seriesTicks = 0, seriesTitle = 0;
    if (graph_.is3D) {
        seriesTicks = std::min(largestTickLabel(series).width, width / 3) + tickBandExtra(series);
        seriesTitle = std::min(label(BGRTextKind::SeriesLabel).size.width, width / 5);
    }
    const int right = std::max(seriesTicks, tickBandExtra(series) + seriesTitle);
    const int left = chart.x + marginX / 5 + titleWidth + tickWidth;
    int innerWidth = chart.width - (right + marginX / 5 + titleWidth + tickWidth);
    if (base != BGRBaseType::Column || graph_.is3D) innerWidth -= marginX / 3;
    const int innerHeight = chart.height - titleHeight - tickHeight;
    if (innerWidth < 1 || innerHeight < 1) return false;
    shrinkToFit(
        across, [&] { return label(across).size; }, &Size::width, innerWidth);
    shrinkToFit(
        up, [&] { return label(up).size; }, &Size::height, innerHeight);

    region(Region::HorizontalTitle) = {left, chart.bottom() - titleHeight, innerWidth, titleHeight};
    region(Region::VerticalTitle) = {chart.x, chart.y, titleWidth, innerHeight};
    region(Region::HorizontalTicks) = {left, chart.y + innerHeight, innerWidth, tickHeight};
    region(Region::VerticalTicks) = {left - tickWidth, chart.y, tickWidth, innerHeight};
    if (graph_.is3D) {
        region(Region::SeriesTicks) = {left + innerWidth, chart.y, seriesTicks, innerHeight};
        const int extra = tickBandExtra(series);
        const int beside = extra + seriesTitle > seriesTicks ? seriesTitle : seriesTicks - extra;
        region(Region::SeriesTitle) = {chart.right() - marginX / 3 - beside, chart.y, seriesTitle,
                                       innerHeight};
    }
    BGRLayout::Region& plot = region(Region::Plot);
    plot = {left, chart.y, innerWidth, innerHeight};
    picture_.layout.plotSize = std::min(plot.width, plot.height);
    picture_.layout.plotCenter = {plot.x + plot.width / 2.0, plot.y + plot.height / 2.0};
    return true;
}

bool GraphPainter::layOutPie() {
    const BGRLayout::Region& chart = region(Region::Chart);
    const int series = graph_.seriesCount();
    const int count = series > 1 ? series : series == 1 ? graph_.series(1)->pointCount() : 0;
    const auto measure = [&] {
        Size largest;
        for (int i = 1; i <= std::min(count, mostMeasured); ++i) {
            series > 1 ? texts_.setSeries(i) : texts_.setPoint(1, i);
            const Size size = label(BGRTextKind::PieLabels).size;
            largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
        }
        return largest;
    };
    const Size labels = shrinkToFit(BGRTextKind::PieLabels, measure, &Size::width, chart.width / 4);
    const int width = chart.width - 2 * labels.width, height = chart.height - 2 * labels.height;
    if (width < 10 || height < 10) return false;
    picture_.layout.plotSize = std::min(width, height);
    picture_.layout.plotCenter = {chart.x + chart.width / 2.0, chart.y + chart.height / 2.0};
    return true;
}

}  // namespace rowvane
