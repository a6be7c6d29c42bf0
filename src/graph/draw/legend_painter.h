#pragma once

#include <vector>

#include "graph/draw/part_painter.h"

namespace rowvane {

// Draws the legend, which explains the colors and marks of a graph.
class LegendPainter : PartPainter {
 public:
    using PartPainter::PartPainter;

    // Places the legend below the title, and assigns the remaining area to the chart.
    void layOut();
    void paint();

 private:
    struct Column {
        double start;  // of its entries, from the left edge of the legend
        double room;
    };

    bool isShown() const;
    std::vector<int> entryNumbers() const;
    std::vector<int> measureEntries();
    Size arrange(int width);
    // The widths of the color sample and of the text in an entry that is `room` wide.
    double boxIn(double room) const { return std::min(graph_.width() / 25.0, room / 5); }
    double textIn(double room) const { return room - 1.7 * boxIn(room); }
    void addSample(const Element&, PathPoint center, double width, double height);

    std::vector<Column> columns_;
    int rows_ = 1;
};

}  // namespace rowvane
