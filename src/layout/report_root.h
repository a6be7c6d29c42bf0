#pragma once

#include <memory>

#include "core/rows/row_log.h"
#include "core/rowvane.h"
#include "layout/grid_columns.h"

namespace rowvane {

class RVLayout;

// The root object of every compiled report. It keeps what a control works out from the definition.
class RVReportRoot : public RVRowvane {
 public:
    using RVRowvane::RVRowvane;

    std::optional<std::u16string> editValueText() const override;
    bool isNodeExpanded(int row, int level) const override;
    void forgetObject(const RVGob& object) override { gridColumns.forget(object); }

    // Puts titles over several columns where these stand now.
    virtual void arrangeTitles() {}

    RVGridColumnOrder gridColumns;  // empty unless the report is a grid
    // Of a report without a window, made when it is asked for.
    std::shared_ptr<const RVLayout> storeLayout;
    RowLog::Moment storeMoment;
};

// Lays the columns of a grid side by side; leaves every other report alone.
void arrangeGrid(RVInstance&, RVGridColumnOrder::Objects, int pageWidth = 0);
// Only tells its columns apart.
void findGridColumns(RVInstance&);

// Whether there are lines between the rows and columns of a grid.
enum class GridLinesOn : std::uint8_t { Screen = 2, Pages = 3 };
bool hasGridLines(const RVInstance&, GridLinesOn);

}  // namespace rowvane
