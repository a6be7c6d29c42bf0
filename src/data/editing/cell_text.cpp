#include "data/editing/cell_text.h"

#include "core/attributes/value_text.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/editing/current_cell.h"
#include "data/editing/drop_down_report.h"
#include "data/editing/edit_rules.h"
#include "expr/evaluate.h"
#include "objects/column_data.h"
#include "objects/column_gob.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool usesCodes(const RVColumnGob& gob) {
    switch (gob.editStyle) {
        case RVEditStyleKind::Edit:
            return gob.edit.codeTable;
        case RVEditStyleKind::EditMask:
            return gob.editMask.codeTable;
        case RVEditStyleKind::DropDownList:
        case RVEditStyleKind::CheckBox:
        case RVEditStyleKind::RadioButtons:
            return true;
        default:
            return false;
    }
}

// The display format, or for a masked column its mask unless it is told to use the format.
std::u16string_view formatOf(const RVInstance& instance, const RVColumnGob& gob, std::u16string& buffer) {
    const bool hasMask = gob.editStyle == RVEditStyleKind::EditMask;
    if (!hasMask || gob.editMask.useFormat) {
        std::u16string_view format = rvExprTextAttr(instance, gob.format, buffer);
        if (!hasMask || !(format.empty() || equalCaseBlind(format, u"[general]"))) return format;
    }
    return rvExprTextAttr(instance, gob.editMask.mask, buffer);
}

std::uint32_t appendFormatted(std::u16string& out, const CellValue& value, RVColumnType type,
                              std::u16string_view format, const RVCodeTable* codes) {
    const std::size_t start = out.size();
    if (isNull(value)) {
        const std::uint32_t color = rvNullFormatText(out, type, format);
        const RVCodeTable::Entry* nothing =
            codes && out.size() == start ? codes->findData(u"null!") : nullptr;
        if (nothing) out += nothing->display;
        return color;
    }
    const std::uint32_t color = rvValueFormatText(out, value, type, format);
    if (!codes || codes->entries().empty()) return color;
    // A list may name values as they are shown or as they are.
    const RVCodeTable::Entry* entry = codes->findData(std::u16string_view(out).substr(start));
    if (const auto* text = std::get_if<std::u16string_view>(&value); text && !entry) {
        entry = codes->findData(*text);
    } else if (!entry) {
        std::u16string plain;
        rvValueToText(plain, value, type);
        entry = codes->findData(plain);
    }
    if (entry) out.replace(start, out.npos, entry->display);
    return color;
}

// A value that was chosen among the rows of another report: what that shows for it.
std::uint32_t appendChosen(std::u16string& out, const RVInstance& instance, const RVColumnGob& gob,
                           const CellValue& value, RVColumnType type, std::u16string_view format) {
    DropDownReport& rows = DropDownReport::of(gob);
    std::uint32_t color = 0;
    if (rows.appendDisplay(out, instance, gob, value, format, color)) return color;
    if (rows.sharesFormat()) return appendFormatted(out, value, type, format, nullptr);
    rvValueToText(out, value, type);
    return 0;
}

// What was chosen in a list shows as it does there; what was typed stands for itself.
void appendCriterion(std::u16string& out, const RVInstance& instance, const RVColumnGob& gob,
                     const CellValue& value, bool isPlain) {
    std::u16string text;
    std::uint32_t color = 0;
    rvValueToText(text, value, instance.table->column(gob.column).type);
    if (isPlain || text.empty()) {
        out += text;
    } else if (gob.editStyle != RVEditStyleKind::DropDownReport) {
        const RVCodeTable::Entry* entry =
            usesCodes(gob) ? instance.table->codeTable(gob.column).findData(text) : nullptr;
        out += entry ? entry->display : text;
    } else if (!DropDownReport::of(gob).appendDisplay(out, instance, gob, value, {}, color)) {
        out += text;
    }
}

}  // namespace

bool isTypedAsListed(const RVColumnGob& gob) {
    return gob.editStyle == RVEditStyleKind::DropDownList ||
           (gob.editStyle == RVEditStyleKind::Edit && gob.edit.codeTable);
}

namespace {

std::uint32_t appendCellText(std::u16string& out, const RVInstance& instance, const RVColumnGob& gob,
                             int row) {
    const RVTableBlock& table = *instance.table;
    const RVRowRecord* record = table.row(row);
    const CellValue value = record ? table.rows().value(*record, gob.column) : CellValue();
    const RVColumnType type = table.column(gob.column).type;
    std::u16string buffer;
    if (instance.queryMode) {
        appendCriterion(out, instance, gob, value, hasPlainCriteria(instance, gob, row));
        return 0;
    }
    if (gob.editStyle == RVEditStyleKind::DropDownReport)
        return appendChosen(out, instance, gob, value, type, formatOf(instance, gob, buffer));
    return appendFormatted(out, value, type, formatOf(instance, gob, buffer),
                           usesCodes(gob) ? &table.codeTable(gob.column) : nullptr);
}

}  // namespace

std::uint32_t rvCellText(std::u16string& out, const RVInstance& instance, const RVColumnGob& gob, int row) {
    const std::size_t start = out.size();
    const std::uint32_t color = appendCellText(out, instance, gob, row);
    if (gob.isPassword()) std::fill(out.begin() + static_cast<std::ptrdiff_t>(start), out.end(), u'*');
    return color;
}

std::optional<std::u16string> typedValueText(const RVInstance& instance) {
    const std::optional<std::u16string>& typed = instance.editing.typedText;
    const int column = instance.table->currentColumn;
    const RVColumnGob* object = currentColumnObject(instance);
    if (!typed || !object || standsForItself(instance, *object, currentDataRow(instance), *typed))
        return typed;
    if (typed->empty() &&
        (editRules(instance, column).emptyIsNull || dateKindOf(instance.table->column(column).type)))
        return std::nullopt;
    if (object->editStyle == RVEditStyleKind::DropDownReport)
        return DropDownReport::of(*object).dataShownAs(*typed, instance, *object);
    const RVCodeTable& codes = instance.table->codeTable(column);
    const RVCodeTable::Entry* entry = isTypedAsListed(*object) ? codes.findDisplay(*typed) : nullptr;
    if (!entry) return typed;
    return equalCaseBlind(entry->data, u"null!") ? std::nullopt : std::optional(entry->data);
}

std::u16string itemDisplayText(RVInstance& instance, int row, int column) {
    const RVTableBlock& table = *instance.table;
    const RVRowRecord* record = table.row(row);
    const CellValue value = record ? table.rows().value(*record, column) : CellValue();
    const RVColumnType type = table.column(column).type;
    const RVColumnGob* object = findColumnObject(instance, column);
    std::u16string text, buffer;
    if (instance.queryMode) {
        rvValueToText(text, value, type);
        return text;
    }
    const AtRow at(instance, row);
    const std::u16string_view format = object ? rvExprTextAttr(instance, object->format, buffer) : u"";
    if (object && object->editStyle == RVEditStyleKind::DropDownReport)
        appendChosen(text, instance, *object, value, type, format);
    else
        appendFormatted(text, value, type, format, &table.codeTable(column));
    return text;
}

bool isSortCell(const RVInstance& instance, int row) {
    return instance.queryMode && row == 0 && instance.table->criteria->sorts;
}

RVCodeTable waysToSort() {
    return {stringOrNotice(text_id::Ascending) + u'/' + stringOrNotice(text_id::Descending) + u'/' +
                stringOrNotice(text_id::NotSorted),
            RVColumnType::Char};
}

bool hasPlainCriteria(const RVInstance& instance, const RVColumnGob& gob, int row) {
    return instance.queryMode && (gob.criteriaOverrideEdit || isSortCell(instance, row));
}

bool standsForItself(const RVInstance& instance, const RVColumnGob& gob, int row, std::u16string_view text) {
    return hasPlainCriteria(instance, gob, row) || (instance.queryMode && text.empty());
}

}  // namespace rowvane
