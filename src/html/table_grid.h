#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

namespace rowvane {

class RVBand;
class RVGob;
class RVInstance;
class RVRectGob;

// The places of all objects as cells of one table: edges of objects are its column lines, shared by all
// bands, and the row lines of their own band. Edges less than 1/8 inch apart are one line.
class TableGrid {
 public:
    // One cell, or a gap without objects. Where several objects stand in the same place, as when only one of
    // them is visible at a time, they share a cell.
    struct Cell {
        std::vector<RVGob*> objects;
        int columns = 1, rows = 1;         // that it spans
        const RVRectGob* shape = nullptr;  // behind it
    };
    struct Row {
        int height = 0;  // in pixels
        std::vector<Cell> cells;
    };

    // With the columns of the data source from one number to another.
    TableGrid(const RVInstance&, int firstColumn, int lastColumn);
    // With one cell for each column of a grid, whatever stands in it. Nothing for a grid with objects that
    // belong to no column.
    static std::optional<TableGrid> ofGridColumns(const RVInstance&);

    const std::vector<int>& columnWidths() const { return widths_; }  // in pixels
    const std::vector<Row>& rows(const RVBand& band) const { return bands_.at(&band); }

 private:
    TableGrid() = default;

    std::vector<int> widths_;
    std::unordered_map<const RVBand*, std::vector<Row>> bands_;
};

}  // namespace rowvane
