#pragma once

#include <vector>

#include "graph/draw/part_painter.h"

namespace rowvane {

// What the colours and marks of a graph stand for.
class LegendPainter : PartPainter {
 public:
    using PartPainter::PartPainter;

    // Takes its place below the title. What is left is the region of the chart.
    void layOut();
    void paint();

 private:
    struct Column {
        double start;  // of the entries, from the left edge of the legend
        double room;
    };

    bool isShown() const;
    std::vector<int> entryNumbers() const;
    std::vector<int> measureEntries();
    Size arrange(int width);
    // Of an entry with so much room: the box and what is left for the text.
    double boxIn(double room) const { return std::min(graph_.width() / 25.0, room / 5); }
    double textIn(double room) const { return room - 1.7 * boxIn(room); }
    void addSample(const Element&, PathPoint center, double width, double height);

    std::vector<Column> columns_;
    int rows_ = 1;
};

}  // namespace rowvane
