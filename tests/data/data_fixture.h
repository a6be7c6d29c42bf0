#pragma once

#include <initializer_list>
#include <vector>

#include "core/instance.h"
#include "core/rows/table_block.h"

namespace rowvane {

// A control whose columns are created directly, without a definition.
struct DataFixture : RVInstance {
    explicit DataFixture(std::initializer_list<RVColumnDef> columns) {
        table = makeOwned<RVTableBlock>();
        for (const RVColumnDef& column : columns) table->addColumn(column);
    }

    RVRowRecord& addRow(std::initializer_list<CellValue> values, RVBuffer buffer = RVBuffer::Primary) {
        RVRowRecord* row = table->data().newRow();
        table->data().buffer(buffer).push_back(row);
        int column = 0;
        for (const CellValue& value : values) table->data().storeValue(*row, ++column, value);
        return *row;
    }
};

// Returns the numbers of a column in row order.
inline std::vector<double> numbersOf(const RVInstance& instance, int column) {
    std::vector<double> all;
    for (const RVRowRecord* row : instance.table->data().primary)
        all.push_back(instance.table->data().number(*row, column));
    return all;
}

}  // namespace rowvane
