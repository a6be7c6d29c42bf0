#include <algorithm>
#include <cmath>
#include <numeric>

#include "graph/draw/graph_painter.h"

namespace rowvane {

namespace {

// As many labels of an axis are measured as anybody can tell apart.
constexpr int mostMeasured = 500;

}  // namespace

// Makes a text smaller as long as people can read it.
template <typename Measure>
Size GraphPainter::shrinkToFit(BGRTextKind kind, Measure measure, int Size::*extent, int most, int smallest) {
    constexpr int smallestPoints = 6;
    smallest = std::max(smallest, smallestPoints * device_.device().dotsPerInchY / 72);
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
    const int width = graph_.width() - 2 * marginX();
    // A title that is still too long when it has lost a third of its size takes more lines.
    const int size = std::abs(look(BGRTextKind::Title).font.height);
    shrinkToFit(
        BGRTextKind::Title, [&] { return label(BGRTextKind::Title).size; }, &Size::width, width,
        size * 2 / 3);
    Label title = label(BGRTextKind::Title);
    fitLines(title, width, mostLines);
    region(Region::Title) = {marginX(), marginY() / 5, width, title.size.height};
}

bool GraphPainter::showsLegend() const {
    if (graph_.legend == BGRLegendLocation::None) return false;
    return graph_.baseType() == BGRBaseType::Pie ? graph_.categoryCount() > 0 : graph_.seriesCount() > 1;
}

// How wide the texts of a legend are.
std::vector<int> GraphPainter::measureLegend() {
    const bool isPie = graph_.baseType() == BGRBaseType::Pie;
    std::vector<int> widths;
    const std::vector<int> entries = legendEntries();
    for (int number : entries) {
        if (widths.size() == mostMeasured) break;
        isPie ? texts_.setCategory(number) : texts_.setSeries(number);
        widths.push_back(label(BGRTextKind::Legend).size.width);
    }
    widths.resize(entries.size(), widths.empty() ? 0 : std::ranges::max(widths));
    return widths;
}

// Entries above or below the plot stand beside each other, in as few lines as have room for them. Answers
// what they cover.
Size GraphPainter::arrangeLegend(int width) {
    const std::vector<int> texts = measureLegend();
    const double height = lineHeight(BGRTextKind::Legend) * 1.1, box = 1.7 * graph_.width() / 25.0;
    const int count = static_cast<int>(texts.size()),
              mostRows = std::max(1, int(graph_.height() / 3 / height)),
              mostColumns = std::max(1, int(width / height / 2));
    std::vector<double> widest;
    double sum = 0;
    int rows = 0;
    do {
        ++rows;
        widest.assign(static_cast<std::size_t>(std::min((count + rows - 1) / rows, mostColumns)), 0);
        for (std::size_t i = 0; i < texts.size(); ++i) {
            double& column = widest[i % widest.size()];
            column = std::max(column, texts[i] + box + height / 2);
        }
        sum = std::accumulate(widest.begin(), widest.end(), 0.0);
    } while (sum > width && widest.size() > 1 && rows < mostRows);

    const double columns = static_cast<double>(widest.size()), equal = width / columns;
    const bool areEqual = sum > width || std::ranges::max(widest) <= equal;
    legendColumns_.clear();
    double left = graph_.width() * 0.04;
    for (double column : widest) {
        const double room = areEqual ? equal : column + (width - sum) / columns;
        legendColumns_.push_back({left + std::max(0.0, room - column) / 2, room});
        left += room;
    }
    legendRows_ = rows;
    return {static_cast<int>(sum), static_cast<int>(rows * height)};
}

void GraphPainter::layOutLegend() {
    const int width = graph_.width(), height = graph_.height();
    const int thirdX = marginX() / 3, thirdY = marginY() / 3;
    const int top = region(Region::Title).bottom() + thirdY;
    BGRLayout::Region& chart = region(Region::Chart);
    chart = {thirdX, top + thirdY, width - 2 * thirdX, height - 3 * thirdY - top};
    if (!showsLegend()) return;

    BGRLayout::Region& legend = region(Region::Legend);
    if (graph_.legend == BGRLegendLocation::Left || graph_.legend == BGRLegendLocation::Right) {
        const int entries = static_cast<int>(legendEntries().size());
        const int textHeight = shrinkToFit(
                                   BGRTextKind::Legend,
                                   [&] {
                                       return Size{0, lineHeight(BGRTextKind::Legend)};
                                   },
                                   &Size::height, (height - top - 6 * thirdY) * 10 / 11 / entries)
                                   .height;
        const bool isLeft = graph_.legend == BGRLegendLocation::Left;
        legend.width =
            std::min(width / 35 + width / 25 + std::ranges::max(measureLegend()) + 4 * thirdX, width / 2);
        legend.height = static_cast<int>(std::min<std::int64_t>(
            5 * thirdY + std::int64_t{entries} * textHeight * 11 / 10, height - top - thirdY));
        legend.x = isLeft ? thirdX : width - 2 * thirdX - legend.width;
        legend.y = std::max((height - legend.height) / 2, top);
        chart.x = isLeft ? 2 * thirdX + legend.width : thirdX;
        chart.width = isLeft ? width - thirdX - chart.x : legend.x - 2 * thirdX;
        return;
    }
    const int least = 4 * thirdY;
    legend.x = 2 * thirdX;
    legend.width = width - 4 * thirdX;
    const int room = std::max(legend.width - 3 * thirdX, 1);
    legend.height =
        std::max(least, shrinkToFit(
                            BGRTextKind::Legend, [&] { return arrangeLegend(room); }, &Size::width, room)
                            .height);
    if (graph_.legend == BGRLegendLocation::Top) {
        legend.y = top + thirdY;
        chart.y = legend.bottom() + thirdY;
        chart.height = height - thirdY - chart.y;
    } else {
        legend.y = height - thirdY - legend.height;
        chart.height = legend.y - thirdY - chart.y;
    }
}

Size GraphPainter::largestTickLabel(BGRAxis& axis, int room, int every) {
    if (!isDrawn(axis.primaryLine)) return {};
    Size largest;
    const auto measure = [&](int count, auto set) {
        const int step = every * std::max(1, count / every / mostMeasured);
        for (int i = 0; i < count; i += step) {
            set(i);
            Label text = label(tickText(axis));
            if (room > 0) fitLines(text, room, mostLines);
            largest = {std::max(largest.width, text.size.width), std::max(largest.height, text.size.height)};
        }
    };
    if (graph_.isMeasuring(axis.kind)) {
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

// Names may be broken between their words, and cut as long as enough is left of them.
int GraphPainter::widestWord() {
    int widest = 0;
    const int enough = 4 * lineHeight(BGRTextKind::CategoryText);
    for (int i = 1; i <= std::min(graph_.categoryCount(), mostMeasured); ++i) {
        texts_.setCategory(i);
        const Label name = label(BGRTextKind::CategoryText);
        std::u16string_view rest = name.text;
        while (!rest.empty()) {
            const std::size_t end = std::min(rest.find_first_of(u" \n"), rest.size());
            const std::u16string_view word = rest.substr(0, end);
            const int width = measureText(name.style, word, 0, DT_NOPREFIX).width;
            widest = std::max(widest, mayBeCut(word) ? std::min(width, enough) : width);
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
    }
    return widest;
}

// Names below the plot are broken into lines. They are slanted when this lets all of them have a place.
// Answers how high they are.
int GraphPainter::layOutNames(double step) {
    BGRAxis& axis = graph_.categoryAxis();
    int& escapement = look(BGRTextKind::CategoryText).font.escapement;
    if (escapement != 0) return largestTickLabel(axis).height;
    const int every = categoryInterval(step, true);
    constexpr int slanted = 450;
    const int height = lineHeight(BGRTextKind::CategoryText);
    if (axis.labelEvery == 0 && widestWord() > roomBeside(step, height)) {
        escapement = slanted;
        if (categoryInterval(step, true) == 1) return largestTickLabel(axis).height;
        escapement = 0;
    }
    return largestTickLabel(axis, roomBeside(step * every, height), every).height;
}

// Smaller when this lets them have the room.
int GraphPainter::widthOfNumbers(BGRAxis& axis, int room) {
    return shrinkToFit(
               tickText(axis), [&] { return largestTickLabel(axis); }, &Size::width, room)
        .width;
}

// How far the lowest of slanted names beside bars reaches below the plot.
int GraphPainter::hangingNames() {
    const int escapement = look(BGRTextKind::CategoryText).font.escapement;
    if (graph_.baseType() != BGRBaseType::Bar || escapement % 1800 == 0 || escapement % 1800 >= 900) return 0;
    const int height = region(Region::Chart).height, bar = height / std::max(graph_.slotCount(), 1);
    return std::clamp(largestTickLabel(graph_.categoryAxis()).height - bar / 2, 0, height / 3);
}

bool GraphPainter::layOutAxes() {
    const int width = graph_.width(), height = graph_.height();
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
    // However long names are, half of the chart is left for the data. Numbers can't be cut: they get smaller
    // and take more when that isn't enough.
    const int room = std::min(width / 3, chart.width / 2);
    const int tickWidth =
        tickBandExtra(vertical) + (graph_.isMeasuring(vertical.kind)
                                       ? std::min(widthOfNumbers(vertical, room), chart.width * 3 / 4)
                                       : std::min(largestTickLabel(vertical).width, room));
    const int titleHeight = std::min(label(across).size.height, height / 3);
    const int titleWidth = std::min(label(up).size.width, width / 4);
    int seriesTicks = 0, seriesTitle = 0;
    if (graph_.is3D) {
        seriesTicks = std::min(largestTickLabel(series).width, width / 3) + tickBandExtra(series);
        seriesTitle = std::min(label(BGRTextKind::SeriesLabel).size.width, width / 5);
    }
    const int right = std::max(seriesTicks, tickBandExtra(series) + seriesTitle);
    int left = chart.x + marginX() / 5 + titleWidth + tickWidth;
    int innerWidth = chart.width - (right + marginX() / 5 + titleWidth + tickWidth);
    if (base != BGRBaseType::Column || graph_.is3D) innerWidth -= marginX() / 3;
    if (graph_.isMeasuring(horizontal.kind)) {
        // The first and the last number reach beyond the plot.
        const int half = std::min(widthOfNumbers(horizontal, innerWidth / 2), chart.width / 2) / 2;
        const int start = std::max(left, chart.x - marginX() / 3 + half);
        innerWidth = std::min(left + innerWidth, chart.right() + marginX() / 3 - half) - start;
        left = start;
    }
    if (innerWidth < 1) return false;
    constexpr double shownIn3D = 0.7;  // of the width, more or less
    region(Region::Plot).width = innerWidth;
    const bool hasNames = !graph_.isMeasuring(horizontal.kind);
    const int labels = hasNames ? layOutNames(categoryStep() * (graph_.is3D ? shownIn3D : 1))
                                : largestTickLabel(horizontal).height;
    const int tickHeight = std::min({labels, height / 3, chart.height / 2}) + tickBandExtra(horizontal);
    const int innerHeight =
        chart.height - titleHeight - tickHeight - std::max(0, hangingNames() - titleHeight - tickHeight);
    if (innerHeight < 1) return false;
    shrinkToFit(
        across, [&] { return label(across).size; }, &Size::width, innerWidth);
    shrinkToFit(
        up, [&] { return label(up).size; }, &Size::height, innerHeight);

    region(Region::HorizontalTitle) = {left, chart.y + innerHeight + tickHeight, innerWidth, titleHeight};
    region(Region::VerticalTitle) = {chart.x, chart.y, titleWidth, innerHeight};
    region(Region::HorizontalTicks) = {left, chart.y + innerHeight, innerWidth, tickHeight};
    region(Region::VerticalTicks) = {left - tickWidth, chart.y, tickWidth, innerHeight};
    if (graph_.is3D) {
        region(Region::SeriesTicks) = {left + innerWidth, chart.y, seriesTicks, innerHeight};
        const int extra = tickBandExtra(series);
        const int beside = extra + seriesTitle > seriesTicks ? seriesTitle : seriesTicks - extra;
        region(Region::SeriesTitle) = {chart.right() - marginX() / 3 - beside, chart.y, seriesTitle,
                                       innerHeight};
    }
    BGRLayout::Region& plot = region(Region::Plot);
    plot = {left, chart.y, innerWidth, innerHeight};
    turnRegions();
    picture_.layout.plotSize = std::min(plot.width, plot.height);
    picture_.layout.plotCenter = {plot.x + plot.width / 2.0, plot.y + plot.height / 2.0};
    return true;
}

// Seen from below or from the left, a 3D plot has its texts at the other edges.
void GraphPainter::turnRegions() {
    BGRLayout::Region &plot = region(Region::Plot), &across = region(Region::HorizontalTitle),
                      &acrossTicks = region(Region::HorizontalTicks), &up = region(Region::VerticalTitle),
                      &upTicks = region(Region::VerticalTicks), &series = region(Region::SeriesTitle),
                      &seriesTicks = region(Region::SeriesTicks);
    if (isSeenFromBelow()) {
        across.y = plot.y;
        acrossTicks.y = across.bottom();
        plot.y = up.y = upTicks.y = series.y = seriesTicks.y = acrossTicks.bottom();
    }
    if (isSeenFromLeft()) {
        const int extra = tickBandExtra(graph_.seriesAxis());
        const int inner = std::max(series.width, seriesTicks.width - extra);  // left of the ticks
        seriesTicks.x = up.x + inner + extra - seriesTicks.width;
        series.x = up.x + inner - series.width;
        plot.x = across.x = acrossTicks.x = seriesTicks.right();
        upTicks.x = plot.right();
        up.x = upTicks.right();
    }
}

bool GraphPainter::layOutPie() {
    const BGRLayout::Region& chart = region(Region::Chart);
    const int series = graph_.seriesCount();
    const int count = series > 1 ? series : series == 1 ? graph_.series(1)->pointCount() : 0;
    int lines = 1;
    const auto measure = [&] {
        Size largest;
        for (int i = 1; i <= std::min(count, mostMeasured); ++i) {
            if (series == 1 && graph_.sliceValue(*graph_.series(1), i) <= 0) continue;
            series > 1 ? texts_.setSeries(i) : texts_.setPoint(1, i);
            Label text = label(BGRTextKind::PieLabels);
            if (lines > 1) fitLines(text, pieLabelWidth(), lines);
            largest = {std::max(largest.width, text.size.width), std::max(largest.height, text.size.height)};
        }
        return largest;
    };
    Size labels = shrinkToFit(BGRTextKind::PieLabels, measure, &Size::width, pieLabelWidth());
    if (labels.width > pieLabelWidth()) {
        lines = mostLines;
        labels = measure();
    }
    const int width = chart.width - 2 * std::min(labels.width, widestPieLabel()),
              height = chart.height - 2 * labels.height;
    if (width < 10 || height < 10) return false;
    picture_.layout.plotSize = std::min(width, height);
    picture_.layout.plotCenter = {chart.x + chart.width / 2.0, chart.y + chart.height / 2.0};
    return true;
}

}  // namespace rowvane
