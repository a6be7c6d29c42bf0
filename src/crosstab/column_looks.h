#pragma once

#include <vector>

#include "crosstab/generated_layout.h"

namespace rowvane {

class RVCrosstabRV;
struct CrossTable;

// Copies the appearance of columns when the layout of a crosstab is generated again: font, colors, border,
// alignment, format, edit style and code table.

// The existing column whose appearance a generated column gets. `report` is null if there is none.
struct ColumnModel {
    const RVInstance* report = nullptr;
    int column = 0;
    int source = 0;  // the column of the select that contains its values, or 0
};
// Returns the models for the row values and values of the table. If the former layout contains the same
// expression, its column is the model. Otherwise, it is a column that shows the same source column, in the
// former layout or in the report from which the crosstab is created.
std::vector<ColumnModel> columnModels(const RVCrosstabRV&, const CrossTable&, const RVInstance* former,
                                      const CrosstabLists& formerLists);
// Returns the properties of these columns that affect their layout. For columns without a model, they are
// read from the notes about the source column in the database.
std::vector<LayoutColumn> layoutColumns(const RVCrosstabRV&, const CrossTable&,
                                        const std::vector<ColumnModel>&);
// Applies the appearance of the models to the columns of a layout and to their totals.
void takeLooks(const std::vector<ColumnModel>&, RVInstance& layout);

}  // namespace rowvane
