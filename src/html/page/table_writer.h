#pragma once

#include <optional>
#include <string>

#include "html/page/object_writer.h"
#include "html/page/page_work.h"
#include "html/report_walk.h"
#include "html/table_grid.h"
#include "objects/paint_context.h"
#include "paint/repeated_values.h"

namespace rowvane {

class HtmlWriter;
class RVHTMLTable;

// Writes the report as one table. Objects of all bands that are below each other share a column. A report
// without objects shows the columns of its data source.
class TableWriter {
 public:
    explicit TableWriter(PageWork&);

    std::u16string write();

 private:
    int setting(RVAttribute RVHTMLTable::*which, int absent) const;
    std::u16string_view tableClass();
    void startTable(const TableGrid&);
    void endTable();
    void writeTableAttributes();
    void writeCellAttributes(int alignment);
    void appendClass(std::u16string_view look);
    void writeBand(const BandOnRow&);
    void writeCell(const TableGrid::Cell&, const BandOnRow&, bool isFirstInRow);
    void writeColumns();

    PageWork& work_;
    RVInstance& instance_;
    const RVHTMLTable* settings_;
    bool hasGridLines_ = false;  // the lines of a grid, without gaps, unless the table has a border
    TableGrid grid_;
    std::optional<TableGrid> gridCells_;  // for a grid that has one cell for each column
    RVPaintContext context_;
    RepeatedValues repeated_;
    ObjectWriter objects_;
    bool hasEmptyRow_ = false;
    std::u16string_view class_;
    std::u16string rows_, content_, rules_;
};

// Return a nested report, or a report for a list that opens on the page. They show the rows that the report
// has now.
std::u16string reportInside(RVInstance& report, LookClasses&);
std::u16string reportInList(RVInstance& report, LookClasses&, std::u16string_view name);

}  // namespace rowvane
