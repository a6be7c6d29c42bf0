#include <algorithm>
#include <cmath>

#include "graph/draw/plot_painter.h"

namespace rowvane {

namespace {

// Rounds the width of a bar to whole pixels. Partly covered pixels would make narrow bars pale.
double wholeWidth(double exact) {
    return std::max(1.0, std::floor(exact));
}

}  // namespace

// Adds a bar from `foot` to `end`. `side` is its left edge, or the upper edge of a horizontal bar.
void PlotPainter::addBar(const Element& element, const BGRAttributes& attributes, double foot, double end,
                         double side, double width) {
    const bool isBar = graph_.baseType() == BGRBaseType::Bar;
    const double low = std::min(foot, end), high = std::max(foot, end);
    const double left = isBar ? low : side, top = isBar ? side : low;
    const double right = isBar ? high : side + width, bottom = isBar ? side + width : high;
    if (const double depth = objectDepth(); depth > 0) {
        addFace(
            Layer::Bodies, element,
            {{right, top}, {right + depth, top - depth}, {right + depth, bottom - depth}, {right, bottom}},
            shadeBrushOf(attributes));
        addFace(Layer::Bodies, element,
                {{left, top}, {left + depth, top - depth}, {right + depth, top - depth}, {right, top}},
                lightBrushOf(attributes));
    }
    GraphShape face{.element = element, .inside = brushOf(attributes)};
    face.path.rectangle(left, top, right, bottom);
    picture_.add(Layer::Bodies, std::move(face));
}

void PlotPainter::paintBars() {
    const BGRLayout::Region& plot = region(Region::Plot);
    const bool isBar = graph_.baseType() == BGRBaseType::Bar;
    const double length = isBar ? plot.height : plot.width, exact = barWidth(length);
    const double width = wholeWidth(exact);
    const double apart = (1 - (graph_.hasSolids ? 0 : graph_.overlap)) * std::min(exact, width);
    const double step = exact >= 2 ? std::ceil(apart) : apart, group = groupStep(length),
                 gap = gapWidth(length);
    const double foot = basePosition();

    const auto paint = [&](int number, int ordinal, int point) {
        const BGRSeries& series = *graph_.series(number);
        const BGRItem* item = graph_.shownPoint(series, point);
        if (!item) return;
        const double offset = gap + ordinal * step + (point - 1) * group;
        const double side = isBar ? plot.bottom() - offset - width : plot.x + offset;
        addBar({Kind::Item, Kind::Item, number, point}, graph_.attributesOf(series, *item), foot,
               std::round(valuePosition(item->value)), std::floor(side + 0.5), width);
    };
    std::vector<int> numbers;
    for (int number = 1; number <= graph_.seriesCount(); ++number)
        if (!graph_.series(number)->isOverlay) numbers.push_back(number);
    const int series = static_cast<int>(numbers.size()), slots = graph_.slotCount();
    if (graph_.hasSolids) {
        // Draw the bodies of a category in order, because each one covers the side of the previous one.
        for (int point = 1; point <= slots; ++point)
            for (int i = 0; i < series; ++i) paint(numbers[static_cast<std::size_t>(i)], i, point);
    } else {
        for (int i = series - 1; i >= 0; --i)
            for (int point = 1; point <= slots; ++point)
                paint(numbers[static_cast<std::size_t>(i)], i, point);
    }
}

void PlotPainter::paintStackedBars() {
    const BGRLayout::Region& plot = region(Region::Plot);
    const bool isBar = graph_.baseType() == BGRBaseType::Bar;
    const double length = isBar ? plot.height : plot.width, exact = barWidth(length);
    const double width = wholeWidth(exact);
    const bool isLinear = graph_.valueAxis().scaleType == BGRScaleType::Linear;
    struct Part {
        int series;
        double from, to;
    };
    for (int point = 1; point <= graph_.slotCount(); ++point) {
        std::vector<Part> below, above;
        double sumBelow = 0, sumAbove = 0;
        for (int number = 1; number <= graph_.seriesCount(); ++number) {
            const BGRSeries& series = *graph_.series(number);
            const BGRItem* item = graph_.shownPoint(series, point);
            if (series.isOverlay || !item) continue;
            const double value = *item->value.number();
            if (value == 0 || (value < 0 && !isLinear)) continue;
            double& sum = value < 0 ? sumBelow : sumAbove;
            std::vector<Part>& parts = value < 0 ? below : above;
            const double from = parts.empty() ? basePosition() : parts.back().to;
            sum += value;
            parts.push_back({number, from, std::round(valuePosition(BGRValue(limitMagnitude(sum))))});
        }
        // Draw from the lowest part upwards, because each part covers the top of the one below.
        std::ranges::reverse(below);
        below.insert(below.end(), above.begin(), above.end());
        const double offset = gapWidth(length) + (point - 1) * groupStep(length);
        const double side = std::floor((isBar ? plot.bottom() - offset - width : plot.x + offset) + 0.5);
        for (const Part& part : below) {
            const BGRSeries& series = *graph_.series(part.series);
            addBar({Kind::Item, Kind::Item, part.series, point},
                   graph_.attributesOf(series, *series.point(point)), part.from, part.to, side, width);
        }
    }
}

}  // namespace rowvane
