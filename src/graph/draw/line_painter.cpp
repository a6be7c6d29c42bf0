#include <algorithm>
#include <cmath>
#include <numbers>

#include "graph/draw/plot_painter.h"

namespace rowvane {

namespace {

constexpr double seriesLineWidth = 2;

}  // namespace

// Where a point of a line lies.
PathPoint PlotPainter::pointPlace(int number, const BGRValue& value) const {
    const double along = categoryPosition(number), across = valuePosition(value);
    return graph_.baseType() == BGRBaseType::Bar ? PathPoint{across, along} : PathPoint{along, across};
}

void PlotPainter::paintLines(bool overlay) {
    // Where marks would cover each other, the line alone tells more.
    const bool hasRoom = categoryStep() >= symbolSize();
    for (int number = graph_.seriesCount(); number >= 1; --number) {
        const BGRSeries& series = *graph_.series(number);
        if (series.isOverlay != overlay) continue;
        GraphShape run;
        PathPoint last;
        bool hasLast = false;
        const auto finish = [&] {
            if (!run.path.isEmpty()) picture_.add(Layer::Lines, std::move(run));
            run = {};
        };
        for (int point = 1; point <= series.pointCount(); ++point) {
            const BGRItem* item = graph_.shownPoint(series, point);
            if (!item) {
                if (graph_.plotsNulls) continue;
                finish();
                hasLast = false;
                continue;
            }
            const PathPoint place = pointPlace(point, item->value);
            if (hasLast) {
                const Stroke stroke =
                    strokeOf(series.lineOf(*item), rgbOf(graph_.lineColorOf(series, *item)), seriesLineWidth);
                if (run.path.isEmpty() || run.outline != stroke) {
                    finish();
                    run.element = {Kind::Series, Kind::Series, number};
                    run.outline = stroke;
                    if (stroke.width > 0) run.path.moveTo(last.x, last.y);
                }
                if (stroke.width > 0) run.path.lineTo(place.x, place.y);
            }
            last = place;
            hasLast = true;
            if (!overlay) paintDropLines(point, place);
            if (hasRoom)
                addSymbol({Kind::Item, Kind::Item, number, point}, series.symbolOf(*item),
                          rgbOf(resolveColor(graph_.attributesOf(series, *item).foreground)), place,
                          symbolSize());
        }
        finish();
    }
}

// From a point to the axes.
void PlotPainter::paintDropLines(int point, PathPoint place, double z) {
    const BGRLayout::Region& plot = region(Region::Plot);
    if (point == 1 && graph_.baseType() != BGRBaseType::Scatter) return;
    const Layer layer = graph_.is3D ? Layer::Bodies : Layer::Lines;
    addAxisLine(graph_.categoryAxis(), graph_.categoryAxis().dropLines, place, z,
                {place.x, double(plot.bottom())}, z, layer, 0.4);
    addAxisLine(graph_.valueAxis(), graph_.valueAxis().dropLines, {double(plot.x), place.y}, z, place, z,
                layer, 0.4);
}

void PlotPainter::paintAreas() {
    const double foot = basePosition();
    for (int number = graph_.seriesCount(); number >= 1; --number) {
        const BGRSeries& series = *graph_.series(number);
        if (series.isOverlay) continue;
        const Element whole{Kind::Series, Kind::Series, number};
        const Brush brush = brushOf(graph_.attributesOf(series));
        std::vector<PathPoint> run;
        const auto finish = [&] {
            if (run.empty()) return;
            // A point alone shows as a thin column.
            if (run.size() == 1) run = {{run[0].x - scale_, run[0].y}, {run[0].x + scale_, run[0].y}};
            GraphShape area{.element = whole, .inside = brush};
            area.path.moveTo(run.front().x, foot);
            for (const PathPoint& place : run) area.path.lineTo(place.x, place.y);
            area.path.lineTo(run.back().x, foot);
            area.path.close();
            picture_.add(Layer::Bodies, std::move(area));
            run.clear();
        };
        for (int point = 1; point <= series.pointCount(); ++point) {
            if (const BGRItem* item = graph_.shownPoint(series, point))
                run.push_back(pointPlace(point, item->value));
            else
                finish();
        }
        finish();
        addPointLines(number, 0, foot);
    }
}

void PlotPainter::paintScatter() {
    const BGRLayout::Region& plot = region(Region::Plot);
    for (int number = graph_.seriesCount(); number >= 1; --number) {
        const BGRSeries& series = *graph_.series(number);
        PathPoint last;
        bool hasLast = false;
        for (int point = 1; point <= series.pointCount(); ++point) {
            const BGRItem* item = graph_.shownPoint(series, point);
            if (!item) {
                hasLast = false;
                continue;
            }
            const PathPoint place{positionOf(graph_.categoryAxis(), item->x, plot.x, plot.right()),
                                  valuePosition(item->value)};
            GraphShape line{.element = {Kind::Series, Kind::Series, number},
                            .outline = strokeOf(series.lineOf(*item),
                                                rgbOf(graph_.lineColorOf(series, *item)), seriesLineWidth)};
            if (hasLast && line.outline.width > 0) {
                line.path.moveTo(last.x, last.y);
                line.path.lineTo(place.x, place.y);
                picture_.add(Layer::Lines, std::move(line));
            }
            last = place;
            hasLast = true;
            paintDropLines(point, place);
            addSymbol({Kind::Item, Kind::Item, number, point}, series.symbolOf(*item),
                      rgbOf(resolveColor(graph_.attributesOf(series, *item).foreground)), place,
                      symbolSize());
        }
    }
}

}  // namespace rowvane
