#include "data/editing/edited_text.h"

#include "core/attributes/value_text.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/editing/current_cell.h"
#include "data/editing/edit_rules.h"

namespace rowvane {

namespace {

// Returns the edit format of a row, or an empty string if there is none.
std::u16string formatOf(RVInstance& instance, const RVAttribute& format, int row) {
    if (!format) return {};
    const AtRow at(instance, row);
    return rvExprEvalStringAttr(instance, format);
}

}  // namespace

void textBesideEditor(std::u16string& out, const RVInstance& instance, const CellValue& value,
                      RVColumnType type, std::u16string_view format) {
    const int edited = instance.table->currentColumn;
    if (dateKindOf(type) && edited > 0 && editRules(instance, edited).isMask)
        rvValueToText(out, value, type);
    else
        rvValueFormatText(out, value, type, format);
}

std::u16string editedText(RVInstance& instance, const CellValue& value, int row, int column) {
    std::u16string text;
    textBesideEditor(text, instance, value, instance.table->column(column).type,
                     formatOf(instance, editRules(instance, column).format, row));
    return text;
}

std::u16string rvItemGetDisplayText(RVInstance& instance, int row, int column) {
    const RVTableBlock& table = *instance.table;
    const RVRowRecord* record = table.row(row);
    if (!record) return {};
    CellValue value = table.rows().value(*record, column);
    if (auto* criterion = std::get_if<std::u16string_view>(&value); criterion && instance.queryMode)
        return std::u16string(*criterion);
    return editedText(instance, value, row, column);
}

std::u16string rvCurrentItemGetText(RVInstance& instance) {
    const RVTableBlock& table = *instance.table;
    int row = currentDataRow(instance), column = table.currentColumn;
    const RVRowRecord* record = table.row(row);
    if (column == 0 || !record) return {};
    if (table.isNull(*record, column)) {
        // In query mode, an empty cell isn't a criterion for null.
        const RVCodeTable::Entry* nothing =
            instance.queryMode ? nullptr : table.codeTable(column).findData(u"null!");
        return nothing ? nothing->display : std::u16string();
    }
    const EditRules rules = editRules(instance, column);
    const RVColumnType type = table.column(column).type;
    const CellValue value = table.rows().value(*record, column);
    std::u16string text;
    if (!rules.isDropDownReport) {
        text = rvItemGetDisplayText(instance, row, column);
        // The short date format may omit the century. If the user edited such a text, the year could change.
        const auto* day = std::get_if<DateTime>(&value);
        if (!day || !day->hasDate() || rules.format ||
            shrDateTimeParse(text, *dateKindOf(type)).year == day->year)
            return text;
        text.clear();
    }
    rvValueToText(text, value, type);
    return text;
}

}  // namespace rowvane
