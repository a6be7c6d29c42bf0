#include "column/column_gob.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "data/value_text.h"
#include "expr/evaluate.h"

namespace rowvane {

std::u16string itemDisplayText(RVInstance& instance, int row, int column) {
    const RVTableBlock& table = *instance.table;
    const RVRowRecord* record = table.row(row);
    CellValue value = record ? table.rows().value(*record, column) : CellValue();
    RVColumnType type = table.column(column).type;
    const RVCodeTable& codes = table.codeTable(column);
    std::u16string text;
    if (isNull(value)) {
        const RVCodeTable::Entry* nothing = codes.findData(u"null!");
        return nothing ? nothing->display : text;
    }
    const RVColumnGob* object = findColumnObject(instance, column);
    if (!object || instance.queryMode) {
        rvValueToText(text, value, type);
        if (instance.queryMode) return text;
    } else {
        std::int32_t before = std::exchange(instance.evaluationRow, row);
        rvValueFormatText(text, value, type, rvExprEvalStringAttr(instance, object->format));
        instance.evaluationRow = before;
    }
    // A list may name numbers as they are shown or as they are.
    if (const RVCodeTable::Entry* entry = codes.findData(text)) return entry->display;
    if (codes.entries().empty() || type == RVColumnType::Char) return text;
    std::u16string plain;
    rvValueToText(plain, value, type);
    const RVCodeTable::Entry* entry = codes.findData(plain);
    return entry ? entry->display : text;
}

}  // namespace rowvane
