#include "html/page/row_to_add.h"

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/row_edit.h"

namespace rowvane {

RowToAdd::RowToAdd(RVInstance& instance) : rows_(instance.table->data()) {
    rvRowSetInitialValues(instance, RVBuffer::Filter);
    row_ = rows_.filtered.back();
    rows_.filtered.pop_back();
}

RowToAdd::~RowToAdd() {
    rows_.destroyRow(row_);
}

RowToAdd::Shown::Shown(RowToAdd& row)
    : rows_(row.rows_), number_(static_cast<std::int32_t>(rows_.primary.size())) {
    rows_.primary.push_back(row.row_);
}

RowToAdd::Shown::~Shown() {
    rows_.primary.pop_back();
}

}  // namespace rowvane
