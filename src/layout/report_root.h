#pragma once

#include <memory>

#include "core/rows/row_log.h"
#include "core/rowvane.h"
#include "layout/grid_columns.h"

namespace rowvane {

class RVLayout;

// The root object of every compiled report. It also stores what a control derives from the definition, such
// as the columns of a grid.
class RVReportRoot : public RVRowvane {
 public:
    using RVRowvane::RVRowvane;

    std::optional<std::u16string> editValueText() const override;
    bool isNodeExpanded(int row, int level) const override;
    void forgetObject(const RVGob&) override;

    // Moves the headings that belong to several columns above these columns. Only crosstabs have such
    // headings.
    virtual void arrangeTitles() {}

    RVGridColumnOrder gridColumns;  // empty unless the report is a grid
    // The layout of a control without a window, and the state of the rows for which it was computed. It is
    // computed when an expression needs it.
    std::shared_ptr<const RVLayout> storeLayout;
    RowLog::Moment storeMoment;
};

// Arranges the columns of a grid side by side. Does nothing for other reports.
void arrangeGrid(RVInstance&, RVGridColumnOrder::Objects);
// Assigns the objects of a grid to its columns without moving them. Does nothing for other reports.
void findGridColumns(RVInstance&);

// Returns whether a grid has lines between its rows and columns, on the screen or on pages.
enum class GridLinesOn : std::uint8_t { Screen = 2, Pages = 3 };
bool hasGridLines(const RVInstance&, GridLinesOn);

}  // namespace rowvane
