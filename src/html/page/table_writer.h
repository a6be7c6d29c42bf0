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

// The report as one table: objects of all bands that stand below each other share a column. A report without
// objects shows the columns of its rows.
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
    bool hasGridLines_ = false;  // its own, without gaps, unless the table has a border
    TableGrid grid_;
    std::optional<TableGrid> gridCells_;  // of a grid whose columns are one cell each
    RVPaintContext context_;
    RepeatedValues repeated_;
    ObjectWriter objects_;
    bool hasEmptyRow_ = false;
    std::u16string_view class_;
    std::u16string rows_, content_, rules_;
};

// A report that stands in another one, or in a list that opens on the page, for the rows that it has now.
std::u16string reportInside(RVInstance& report, LookClasses&);
std::u16string reportInList(RVInstance& report, LookClasses&, std::u16string_view name);

}  // namespace rowvane
