#pragma once

#include <vector>

#include "crosstab/generated_layout.h"

namespace rowvane {

class RVCrosstabRV;
struct CrossTable;

// Font, colours, border, alignment, format, edit style and code table of columns that are made anew.

// The column of another report after which a generated one looks; none: it has no report.
struct ColumnModel {
    const RVInstance* report = nullptr;
    int column = 0;
    int source = 0;  // the column of the select that its values come from; 0: none
};
// For the row values and the values of the table. The same expression looks as in the former layout, which
// had columns for these lists; another one like what is made of the same source column, there or in the
// report of which the crosstab is being made.
std::vector<ColumnModel> columnModels(const RVCrosstabRV&, const CrossTable&, const RVInstance* former,
                                      const CrosstabLists& formerLists);
// What their layout has to know of them. Without a model, it is what people noted in the database for the
// source column.
std::vector<LayoutColumn> layoutColumns(const RVCrosstabRV&, const CrossTable&,
                                        const std::vector<ColumnModel>&);
// The columns of a layout look like their models, and totals like their columns.
void takeLooks(const std::vector<ColumnModel>&, RVInstance& layout);

}  // namespace rowvane
