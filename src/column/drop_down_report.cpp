#include "column/drop_down_report.h"

#include <algorithm>
#include <utility>

#include "column/column_gob.h"
#include "core/instance.h"
#include "core/load_library.h"
#include "core/table_block.h"
#include "data/arrange.h"
#include "data/retrieve.h"
#include "data/row_watch.h"
#include "data/value_text.h"
#include "expr/evaluate.h"
#include "objects/compute_gob.h"
#include "platform/pattern.h"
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

DropDownReport& DropDownReport::of(const RVColumnGob& column) {
    if (!column.dropDownRows) column.dropDownRows = makeOwned<DropDownReport>();
    return *column.dropDownRows;
}

RVInstance* DropDownReport::report(const RVInstance& parent, const RVColumnGob& column) {
    load(parent, column);
    if (!child_ || child_->view) return child_.get();
    child_->view = std::make_unique<RowWatch>([this, &parent, &column] {
        isListed_ = false;
        if (parent.view) parent.view->objectChanged(const_cast<RVColumnGob&>(column), -1);
    });
    return child_.get();
}

void DropDownReport::load(const RVInstance& parent, const RVColumnGob& column) {
    const DropDownReportStyle& style = column.dropDownReport;
    if (name_ == style.name && displayName_ == style.displayColumn && dataName_ == style.dataColumn) return;
    name_ = style.name;
    displayName_ = style.displayColumn;
    dataName_ = style.dataColumn;
    isListed_ = false;
    child_.reset();
    parentRows_ = 0;
    sharesFormat_ = false;
    if (isInside(parent, name_)) return;

    child_.reset(loadNamedReport(parent, name_).release());
    if (!child_) return;
    child_->parent = const_cast<RVInstance*>(&parent);
    child_->noUserPrompt = true;
    const RVTableBlock& table = *child_->table;
    data_ = table.findColumn(toLower(dataName_));
    display_ = table.findColumn(toLower(displayName_));
    sharesFormat_ = display_ > 0 && table.column(display_).type == parent.table->column(column.column).type;
    if (data_ == 0)
        child_.reset();
    else if (table.rowCount() > 0)
        arrangeRows(*child_);
}

// A list that stayed empty is asked for again with the next rows of the parent.
void DropDownReport::retrieve(const RVInstance& parent) {
    const std::uint64_t rows = parent.table->rows().generation();
    if (std::exchange(parentRows_, rows) == rows) return;
    RVTransaction& transaction = child_->table->transaction;
    const bool isLent = !transaction.bound;
    if (isLent) {
        const RVInstance* outermost = &parent;
        while (outermost->parent) outermost = outermost->parent;
        const RVTransaction& own = outermost->table->transaction;
        transaction.bound = own.bound;
        transaction.login = own.login;
    }
    rvTableRetrieve(*child_);
    if (isLent) transaction.bound = nullptr;
    isListed_ = false;
}

void DropDownReport::listRows() {
    const RVTableBlock& table = *child_->table;
    const RVColumnType type = table.column(data_).type;
    rowOf_.clear();
    for (int row = 0; row < table.rowCount(); ++row)
        rowOf_.emplace(keyOf(table.rows().value(*table.row(row), data_), type), row);  // the first one counts
    isListed_ = true;
}

bool DropDownReport::makeReady(const RVInstance& parent, const RVColumnGob& column) {
    load(parent, column);
    if (!child_) return false;
    if (column.dropDownReport.autoRetrieve && child_->table->rowCount() == 0) retrieve(parent);
    if (!isListed_) listRows();
    return true;
}

bool DropDownReport::appendComputed(std::u16string& out, int row) {
    const RVGob* object = child_->findObject(toLower(displayName_));
    if (!object || object->kind() != RVGobKind::Compute) return false;
    child_->evaluationRow = row;
    rvComputeFormatText(out, *child_, static_cast<const RVComputeGob&>(*object));
    return true;
}

bool DropDownReport::appendDisplay(std::u16string& out, const RVInstance& parent, const RVColumnGob& column,
                                   const CellValue& value, std::u16string_view format, std::uint32_t& color) {
    if (!makeReady(parent, column)) return false;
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
    return appendComputed(out, found->second);
}

std::optional<std::u16string> DropDownReport::listedText(int row) {
    std::u16string text;
    if (display_ == 0) return appendComputed(text, row) ? std::optional(std::move(text)) : std::nullopt;
    const RVTableBlock& table = *child_->table;
    const CellValue value = table.rows().value(*table.row(row), display_);
    if (isNull(value)) return std::nullopt;
    rvValueFormatText(text, value, table.column(display_).type);
    return text;
}

std::optional<std::u16string> DropDownReport::selectTyped(const RVInstance& parent, const RVColumnGob& column,
                                                          std::u16string_view typed) {
    if (!makeReady(parent, column)) return std::nullopt;
    RVTableBlock& table = *child_->table;
    const int count = table.rowCount();
    if (count == 0) return std::nullopt;
    // A first character may stay on the current row, unless that was found before.
    int start = std::max(table.currentRow, 0);
    const RVRowRecord* current = table.row(table.currentRow);
    if (current && (typed.size() > 1 || child_->selectedRows.contains(current->id))) ++start;
    for (int step = 0; step < count; ++step) {
        const int row = (start + step) % count;
        std::optional<std::u16string> text = listedText(row);
        if (!text || !startsWithCaseBlind(*text, typed)) continue;
        child_->selectedRows = {table.row(row)->id};
        child_->aggregatesStale = true;  // some are over the selected rows
        table.currentRow = row;
        return text;
    }
    return std::nullopt;
}

int DropDownReport::findPrefix(const RVInstance& parent, const RVColumnGob& column,
                               std::u16string_view text) {
    const auto pattern = Pattern::compile(u"^" + toUpper(text));
    if (!pattern || !makeReady(parent, column)) return 0;
    for (int row = 0; row < child_->table->rowCount(); ++row) {
        const std::optional<std::u16string> listed = listedText(row);
        if (listed && pattern->matches(toUpper(*listed))) return row + 1;
    }
    return 0;
}

}  // namespace rowvane
