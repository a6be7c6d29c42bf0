#include "graph/draw/legend_painter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace rowvane {

// Returns the numbers of the series or categories that the legend explains, in their order.
std::vector<int> LegendPainter::entryNumbers() const {
    if (graph_.baseType() != BGRBaseType::Pie) return seriesFromTheFront();
    std::vector<int> entries;
    for (int number = 1; number <= graph_.categoryCount(); ++number) entries.push_back(number);
    return entries;
}

bool LegendPainter::isShown() const {
    if (graph_.legend == BGRLegendLocation::None) return false;
    return graph_.baseType() == BGRBaseType::Pie ? graph_.categoryCount() > 0 : graph_.seriesCount() > 1;
}

// Returns the widths of the texts in the legend. Only the first ones are measured, the others get the largest
// width.
std::vector<int> LegendPainter::measureEntries() {
    const bool isPie = graph_.baseType() == BGRBaseType::Pie;
    std::vector<int> widths;
    const std::vector<int> entries = entryNumbers();
    for (int number : entries) {
        if (widths.size() == mostMeasured) break;
        isPie ? texts_.setCategory(number) : texts_.setSeries(number);
        widths.push_back(label(BGRTextKind::Legend).size.width);
    }
    widths.resize(entries.size(), widths.empty() ? 0 : std::ranges::max(widths));
    return widths;
}

// Arranges the entries of a legend above or below the plot in columns, with as few rows as possible. Returns
// the size of the entries.
Size LegendPainter::arrange(int width) {
    const std::vector<int> texts = measureEntries();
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
    columns_.clear();
    double left = graph_.width() * 0.04;
    for (double column : widest) {
        const double room = areEqual ? equal : column + (width - sum) / columns;
        columns_.push_back({left + std::max(0.0, room - column) / 2, room});
        left += room;
    }
    rows_ = rows;
    return {static_cast<int>(sum), static_cast<int>(rows * height)};
}

void LegendPainter::layOut() {
    const int width = graph_.width(), height = graph_.height();
    const int thirdX = marginX() / 3, thirdY = marginY() / 3;
    const int top = region(Region::Title).bottom() + thirdY;
    BGRLayout::Region& chart = region(Region::Chart);
    chart = {thirdX, top + thirdY, width - 2 * thirdX, height - 3 * thirdY - top};
    if (!isShown()) return;

    BGRLayout::Region& legend = region(Region::Legend);
    if (graph_.legend == BGRLegendLocation::Left || graph_.legend == BGRLegendLocation::Right) {
        const int entries = static_cast<int>(entryNumbers().size());
        const int textHeight = shrinkToFit(
                                   BGRTextKind::Legend,
                                   [&] {
                                       return Size{0, lineHeight(BGRTextKind::Legend)};
                                   },
                                   &Size::height, (height - top - 6 * thirdY) * 10 / 11 / entries)
                                   .height;
        const bool isLeft = graph_.legend == BGRLegendLocation::Left;
        legend.width =
            std::min(width / 35 + width / 25 + std::ranges::max(measureEntries()) + 4 * thirdX, width / 2);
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
                            BGRTextKind::Legend, [&] { return arrange(room); }, &Size::width, room)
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

void LegendPainter::paint() {
    if (!isShown()) return;
    const BGRLayout::Region& legend = region(Region::Legend);
    const bool isPie = graph_.baseType() == BGRBaseType::Pie;
    const BGRText& style = textStyle(BGRTextKind::Legend);
    GraphShape frame{.element = {Kind::Legend, Kind::Legend}, .inside = noBrush};
    if (!style.isTransparent()) frame.inside = {.color = rgbOf(resolveColor(style.attributes.background))};
    frame.path.rectangle(legend.x, legend.y, legend.right(), legend.bottom());
    picture_.add(Layer::Ground, std::move(frame));

    const std::vector<int> entries = entryNumbers();
    const bool isColumn =
        graph_.legend == BGRLegendLocation::Left || graph_.legend == BGRLegendLocation::Right;
    if (isColumn) {
        const double margin = graph_.width() * 0.08 / 3;
        columns_ = {{margin, legend.width - 2 * margin}};
        rows_ = std::clamp(static_cast<int>(legend.height / (lineHeight(BGRTextKind::Legend) * 0.8)), 1,
                           static_cast<int>(entries.size()));
    }
    const double inset = isColumn ? legend.height * 0.06 : 0;
    const double step = (legend.height - 2 * inset) / rows_;
    const bool hasLines = graph_.type() == BGRGraphType::Line || graph_.baseType() == BGRBaseType::Scatter;
    const double boxHeight = std::min(graph_.height() / 25.0 * (hasLines ? 0.875 : 1), step * 0.875);
    // If there are more entries than places, show only every n-th one.
    const std::size_t columns = columns_.size(), places = columns * static_cast<std::size_t>(rows_);
    const std::size_t every = (entries.size() + places - 1) / places;

    for (std::size_t place = 0; place * every < entries.size(); ++place) {
        const int number = entries[place * every];
        isPie ? texts_.setCategory(number) : texts_.setSeries(number);
        const auto [start, room] = columns_[place % columns];
        const double boxWidth = isColumn ? graph_.width() / 25.0 : boxIn(room), gap = boxWidth * 0.35;
        Label text = label(BGRTextKind::Legend);
        fitLines(text, static_cast<int>(isColumn ? room - boxWidth - gap : textIn(room)));
        const double left = legend.x + start;
        const double middle = legend.y + inset + (static_cast<double>(place / columns) + 0.5) * step;
        const Element element = isPie ? Element{Kind::Category, Kind::Legend, 0, number}
                                      : Element{Kind::Series, Kind::Legend, number};
        addSample(element, {left + boxWidth / 2, middle}, boxWidth, boxHeight);
        addLabel(element, text,
                 {static_cast<int>(std::lround(left + boxWidth + gap)),
                  static_cast<int>(std::lround(middle - text.size.height / 2.0))});
    }
}

// Draws a sample of a series or category, as it appears in the plot.
void LegendPainter::addSample(const Element& element, PathPoint center, double width, double height) {
    GraphShape sample{.element = element};
    if (element.series == 0) {
        // Use the color of the first visible slice. Some series may lack this slice, or its value.
        const BGRSeries* series = graph_.series(1);
        for (int number = graph_.seriesCount(); number > 0; --number) {
            const BGRSeries* next = graph_.series(number);
            if (!series->point(element.point) || graph_.sliceValue(*next, element.point) > 0) series = next;
        }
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
