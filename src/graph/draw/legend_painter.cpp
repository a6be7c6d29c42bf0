#include <algorithm>
#include <cmath>

#include "graph/draw/graph_painter.h"

namespace rowvane {

// The series or categories that a legend explains, in the order in which it does.
std::vector<int> GraphPainter::legendEntries() const {
    if (graph_.baseType() != BGRBaseType::Pie) return seriesFromTheFront();
    std::vector<int> entries;
    for (int number = 1; number <= graph_.categoryCount(); ++number) entries.push_back(number);
    return entries;
}

void GraphPainter::paintLegend() {
    if (!showsLegend()) return;
    const BGRLayout::Region& legend = region(Region::Legend);
    const bool isPie = graph_.baseType() == BGRBaseType::Pie;
    const BGRText& style = look(BGRTextKind::Legend);
    GraphShape frame{.element = {Kind::Legend, Kind::Legend}, .inside = noBrush};
    if (!style.isTransparent()) frame.inside = {.color = rgbOf(resolveColor(style.attributes.background))};
    frame.path.rectangle(legend.x, legend.y, legend.right(), legend.bottom());
    picture_.add(Layer::Ground, std::move(frame));

    const std::vector<int> entries = legendEntries();
    const bool isColumn =
        graph_.legend == BGRLegendLocation::Left || graph_.legend == BGRLegendLocation::Right;
    if (isColumn) {
        const double margin = graph_.width() * 0.08 / 3;
        legendColumns_ = {{margin, legend.width - 2 * margin}};
        legendRows_ = std::clamp(static_cast<int>(legend.height / (lineHeight(BGRTextKind::Legend) * 0.8)), 1,
                                 static_cast<int>(entries.size()));
    }
    const double inset = isColumn ? legend.height * 0.06 : 0;
    const double step = (legend.height - 2 * inset) / legendRows_;
    const bool hasLines = graph_.type() == BGRGraphType::Line || graph_.baseType() == BGRBaseType::Scatter;
    const double boxHeight = std::min(graph_.height() / 25.0 * (hasLines ? 0.875 : 1), step * 0.875);
    // When there are more entries than places, some stand for all.
    const std::size_t columns = legendColumns_.size(),
                      places = columns * static_cast<std::size_t>(legendRows_);
    const std::size_t every = (entries.size() + places - 1) / places;

    for (std::size_t place = 0; place * every < entries.size(); ++place) {
        const int number = entries[place * every];
        isPie ? texts_.setCategory(number) : texts_.setSeries(number);
        const auto [start, room] = legendColumns_[place % columns];
        const double boxWidth = isColumn ? graph_.width() / 25.0 : legendBoxWidth(room),
                     gap = boxWidth * 0.35;
        Label text = label(BGRTextKind::Legend);
        fitLines(text, static_cast<int>(isColumn ? room - boxWidth - gap : legendTextWidth(room)));
        const double left = legend.x + start;
        const double middle = legend.y + inset + (static_cast<double>(place / columns) + 0.5) * step;
        const Element element = isPie ? Element{Kind::Category, Kind::Legend, 0, number}
                                      : Element{Kind::Series, Kind::Legend, number};
        addLegendSample(element, {left + boxWidth / 2, middle}, boxWidth, boxHeight);
        addLabel(element, text,
                 {static_cast<int>(std::lround(left + boxWidth + gap)),
                  static_cast<int>(std::lround(middle - text.size.height / 2.0))});
    }
}

// What the entry looks like in the plot.
void GraphPainter::addLegendSample(const Element& element, PathPoint center, double width, double height) {
    GraphShape sample{.element = element};
    if (element.series == 0) {
        const BGRSeries* series = graph_.series(1);
        BGRAttributes own;
        own.foreground = defaultSeriesColor(element.point);
        sample.inside = brushOf(series ? graph_.sliceAttributes(*series, element.point) : own);
    } else {
        const BGRSeries& series = *graph_.series(element.series);
        const bool isLine = series.isOverlay || graph_.type() == BGRGraphType::Line ||
                            graph_.baseType() == BGRBaseType::Scatter;
        const Color color = rgbOf(resolveColor(graph_.attributesOf(series).foreground));
        const Stroke stroke = strokeOf(series.line, rgbOf(graph_.lineColorOf(series)), 2);
        if (isLine && stroke.width > 0) {
            sample.outline = stroke;
            sample.path.moveTo(center.x - width / 2, center.y);
            sample.path.lineTo(center.x + width / 2, center.y);
            picture_.add(Layer::Lines, std::move(sample));
        }
        if (isLine) addSymbol(element, series.symbol, color, center, std::min({width, height, symbolSize()}));
        if (isLine && (stroke.width > 0 || series.symbol != noSymbol)) return;
        sample.inside = brushOf(graph_.attributesOf(series));
    }
    sample.path.rectangle(std::round(center.x - width / 2), std::round(center.y - height / 2),
                          std::round(center.x + width / 2), std::round(center.y + height / 2));
    picture_.add(Layer::Marks, std::move(sample));
}

}  // namespace rowvane
