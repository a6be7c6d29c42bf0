#include "column/drop_down_report.h"

#include "column/column_gob.h"
#include "core/instance.h"
#include "core/load_library.h"
#include "core/table_block.h"
#include "data/arrange.h"
#include "data/retrieve.h"
#include "data/value_text.h"
#include "expr/evaluate.h"
#include "objects/compute_gob.h"
#include "platform/text.h"

namespace rowvane {

namespace {

// Equal for equal values, also of columns that keep them in different forms.
std::u16string keyOf(const CellValue& value, RVColumnType type) {
    std::u16string key;
    if (auto* decimal = std::get_if<RVDecimal>(&value))
        rvValueToText(key, toDouble(*decimal), RVColumnType::Number);
    else
        rvValueToText(key, value, type);
    return key;
}

// A report that looks up its own values in itself would never end.
bool isInside(const RVInstance& report, std::u16string_view name) {
    for (const RVInstance* around = &report; around; around = around->parent)
        if (equalCaseBlind(around->libraryEntry, name)) return true;
    return false;
}

}  // namespace

void DropDownReport::load(const RVInstance& parent, const RVColumnGob& column) {
    const DropDownReportStyle& style = column.dropDownReport;
    if (name_ == style.name && displayName_ == style.displayColumn && dataName_ == style.dataColumn) return;
    name_ = style.name;
    displayName_ = style.displayColumn;
    dataName_ = style.dataColumn;
    rowOf_.clear();
    child_.reset();
    parentRows_ = 0;
    sharesFormat_ = false;
    if (isInside(parent, name_)) return;

    child_ = loadNamedReport(parent, name_);
    if (!child_) return;
    child_->parent = const_cast<RVInstance*>(&parent);
    child_->noUserPrompt = true;
    const RVTableBlock& table = *child_->table;
    data_ = table.findColumn(toLower(dataName_));
    display_ = table.findColumn(toLower(displayName_));
    sharesFormat_ = display_ > 0 && table.column(display_).type == parent.table->column(column.column).type;
    if (data_ == 0) child_.reset();
}

// A list that stayed empty is asked for again with the next rows of the parent.
void DropDownReport::retrieve(const RVInstance& parent) {
    const std::uint64_t rows = parent.table->rows().generation();
    if (!rowOf_.empty() || parentRows_ == rows) return;
    parentRows_ = rows;
    RVTransaction& transaction = child_->table->transaction;
    if (child_->table->rowCount() > 0) {
        arrangeRows(*child_);
    } else {
        const RVInstance* outermost = &parent;
        while (outermost->parent) outermost = outermost->parent;
        const RVTransaction& own = outermost->table->transaction;
        transaction.bound = own.bound;
        transaction.login = own.login;
        rvTableRetrieve(*child_);
        transaction.bound = nullptr;
    }
    listRows();
}

void DropDownReport::listRows() {
    const RVTableBlock& table = *child_->table;
    const RVColumnType type = table.column(data_).type;
    for (int row = 0; row < table.rowCount(); ++row)
        rowOf_.emplace(keyOf(table.rows().value(*table.row(row), data_), type), row);  // the first one counts
}

bool DropDownReport::appendDisplay(std::u16string& out, const RVInstance& parent, const RVColumnGob& column,
                                   const CellValue& value, std::u16string_view format, std::uint32_t& color) {
    load(parent, column);
    if (!child_) return false;
    if (column.dropDownReport.autoRetrieve || child_->table->rowCount() > 0) retrieve(parent);
    auto found = rowOf_.find(keyOf(value, parent.table->column(column.column).type));
    if (found == rowOf_.end()) return false;

    const RVTableBlock& table = *child_->table;
    if (display_ > 0) {
        const CellValue shown = table.rows().value(*table.row(found->second), display_);
        if (isNull(shown)) return true;
        const RVColumnType type = table.column(display_).type;
        if (sharesFormat_)
            color = rvValueFormatText(out, shown, type, format);
        else
            rvValueToText(out, shown, type);
        return true;
    }
    const RVGob* object = child_->findObject(toLower(displayName_));
    if (!object || object->kind() != RVGobKind::Compute) return false;
    child_->evaluationRow = found->second;
    rvComputeFormatText(out, *child_, static_cast<const RVComputeGob&>(*object));
    return true;
}

}  // namespace rowvane
