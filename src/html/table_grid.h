#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

namespace rowvane {

class RVBand;
class RVGob;
class RVInstance;
class RVRectGob;

// Arranges the objects of a report as cells of one table. The edges of objects become the lines between
// columns, which all bands share, and the lines between the rows of their band. Edges that are about 1/8 inch
// apart or closer share a line.
class TableGrid {
 public:
    // One cell, or a gap without objects. Objects at the same place share a cell, such as objects of which
    // only one is visible at a time.
    struct Cell {
        std::vector<RVGob*> objects;
        int columns = 1, rows = 1;         // how many columns and rows the cell spans
        const RVRectGob* shape = nullptr;  // the rectangle under the cell, or null
    };
    struct Row {
        int height = 0;  // in pixels
        std::vector<Cell> cells;
    };

    // Of the objects that show a column of the data source, includes only those with column numbers from
    // `firstColumn` to `lastColumn`.
    TableGrid(const RVInstance&, int firstColumn, int lastColumn);
    // Creates one cell for each column of a grid, whatever objects it contains. Returns nothing if an object
    // belongs to no column.
    static std::optional<TableGrid> ofGridColumns(const RVInstance&);

    const std::vector<int>& columnWidths() const { return widths_; }  // in pixels
    const std::vector<Row>& rows(const RVBand& band) const { return bands_.at(&band); }

 private:
    TableGrid() = default;

    std::vector<int> widths_;
    std::unordered_map<const RVBand*, std::vector<Row>> bands_;
};

}  // namespace rowvane
