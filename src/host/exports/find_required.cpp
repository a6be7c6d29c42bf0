#include <algorithm>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/edit_rules.h"
#include "data/query/query_criteria.h"
#include "host/api_frame.h"
#include "objects/column_gob.h"

using namespace rowvane;

namespace {

constexpr std::u16string_view nothing = u"null!";  // null, as it is written in lists of values

// Returns whether the user must enter a value. Check boxes and radio buttons can only be null if one of their
// values is.
bool needsValue(const RVInstance& instance, const RVColumnGob& object) {
    if (object.editStyle == RVEditStyleKind::CheckBox) {
        const CheckBoxStyle& box = object.checkBox;
        return box.on != nothing && box.off != nothing && box.other != nothing;
    }
    if (object.editStyle == RVEditStyleKind::RadioButtons)
        return !instance.table->codeTable(object.column).findData(nothing);
    return editRules(instance, object.column).required;
}

const RVColumnGob* requiredCell(const RVInstance& instance, const RVRowRecord& row, int number, int column,
                                bool onlyModified) {
    const RowSet& rows = instance.table->data();
    if (instance.table->column(column).destroyed || !rows.isNull(row, column)) return nullptr;
    if (onlyModified && !row.isNew() && !rows.hasOriginal(row, column)) return nullptr;
    int rowInDetail = number % std::max(instance.rowsPerDetail, 1) + 1;
    for (RVBand* band : instance.bands())
        for (auto& object : band->objects()) {
            if (object->kind() != RVGobKind::Column || object->tableColumn() != column) continue;
            auto& cell = static_cast<const RVColumnGob&>(*object);
            if (instance.rowsPerDetail > 1 && cell.rowInDetail != rowInDetail) continue;
            return needsValue(instance, cell) ? &cell : nullptr;
        }
    return nullptr;
}

}  // namespace

int32_t rvFindRequired(RVHandle control, int32_t buffer, int32_t* row, int32_t* column, char16_t* name,
                       int32_t onlyModified) {
    return askRows(control, [=](RVInstance& instance) -> int32_t {
        if (!row || !column || !name) return RV_ERR_HANDLE;
        int columns = instance.table->columnCount();
        int first = std::max(*row, 1) - 1, start = std::max(*column, 1);
        if (start > columns) {
            start = 1;
            ++first;
        }
        *row = *column = 0;
        copyError(u"", name);
        if (instance.queryMode) {
            if (auto cell = rvQueryFindRequired(instance, {first + 1, start})) {
                *row = cell->row;
                *column = cell->column;
                if (const RVGob* object = instance.findColumnObject(cell->column))
                    copyError(object->name, name);
            }
            return 0;
        }
        if (buffer != RV_PRIMARY && buffer != RV_FILTERED) return 0;

        const RVDataBuffer& rows = instance.table->data().buffer(static_cast<RVBuffer>(buffer));
        for (int at = first; at < static_cast<int>(rows.size()); ++at, start = 1) {
            const RVRowRecord& record = *rows[static_cast<std::size_t>(at)];
            if (onlyModified && !record.isModified()) continue;
            for (int number = start; number <= columns; ++number) {
                const RVColumnGob* cell = requiredCell(instance, record, at, number, onlyModified != 0);
                if (!cell) continue;
                *row = at + 1;
                *column = number;
                copyError(cell->name, name);
                return 0;
            }
        }
        return 0;
    });
}
