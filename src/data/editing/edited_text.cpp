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
    const RVColumnType type = instance.table->column(column).type;
    const RVAttribute format = editRules(instance, column).format;
    std::u16string text;
    textBesideEditor(text, instance, value, type, formatOf(instance, format, row));
    // The short date format may omit the century. If the user edited or pasted such a text, the year could
    // change.
    const auto* moment = std::get_if<DateTime>(&value);
    if (!moment || !moment->hasDate() || format ||
        shrDateTimeParse(text, *dateKindOf(type)).year == moment->year)
        return text;
    DateTime shown = *moment;
    if (type == RVColumnType::Date || moment->isMidnight()) shown.hour = DateTime::noTime;
    text.clear();
    appendDateTime(text, shown, u':', FractionDigits::Shortest);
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
    if (!editRules(instance, column).isDropDownReport) return rvItemGetDisplayText(instance, row, column);
    std::u16string text;
    rvValueToText(text, table.rows().value(*record, column), table.column(column).type);
    return text;
}

}  // namespace rowvane
