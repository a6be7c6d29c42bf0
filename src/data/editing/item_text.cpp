#include "data/editing/item_text.h"

#include <algorithm>

#include "core/attributes/text_value.h"
#include "core/compare.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/editing/edit_rules.h"
#include "data/editing/typed_value.h"
#include "data/transaction.h"
#include "expr/evaluate.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Returns whether the list of the column contains the value. Without a list, all values are allowed.
bool isCode(const RVTableBlock& table, int column, std::u16string_view text, const CellValue& value) {
    const RVCodeTable& codes = table.codeTable(column);
    return codes.entries().empty() || codes.findValue(value) || codes.findData(text);
}

// Returns whether a value passes the validation rule of its column. The rule reads the new text instead of
// the item.
bool passesRule(RVInstance& instance, const RVColumnDef& column, std::optional<std::u16string_view> text,
                const CellValue& value, int row) {
    if (!column.validation) return true;
    if (column.validation->isLiteral()) {
        const bool* constant = std::get_if<bool>(&column.validation->literal);
        return !constant || *constant;
    }
    instance.evaluation.validationText = text;
    RVExprEvalContext context(instance, row);
    context.typed = value;
    int passes = rvExprEvalBoolean(*column.validation->tree, context);
    instance.evaluation.validationText.reset();
    return passes == 1;
}

bool equalsItem(const RVTableBlock& table, const RVRowRecord& row, int column, const CellValue& value) {
    const RowSet& rows = table.rows();
    const DateTime* date = std::get_if<DateTime>(&value);
    if (date && table.column(column).type == RVColumnType::Date)
        return rvCompareDate(*date, rows.dateTime(row, column)) == 0;
    if (date && table.column(column).type == RVColumnType::Time)
        return rvCompareTime(*date, rows.dateTime(row, column)) == 0;
    return sameValue(value, rows.value(row, column));
}

// Returns the validation message of a column. It is plain text or an expression, such as 'Too much for ' +
// name.
std::u16string messageOf(RVInstance& instance, RVAttribute message, int row,
                         std::optional<std::u16string_view> checked) {
    if (message->isLiteral())
        if (auto whole = rvExprCompile(instance, message->source, RootKind::Text, Split::Whole))
            message = whole;
    const AtRow at(instance, row);
    instance.evaluation.validationText = checked;
    std::u16string text = rvExprEvalStringAttr(instance, message);
    instance.evaluation.validationText.reset();
    return text;
}

// Returns a sentence for the message about a text that is too long for its column. Returns an empty string
// for others, and if the column has a list that translates texts: they can be longer than their values.
std::u16string explainLength(const RVTableBlock& table, int column, std::u16string_view text) {
    const RVColumnDef& definition = table.column(column);
    const auto isTranslated = [](const RVCodeTable::Entry& entry) { return entry.display != entry.data; };
    if (definition.type != RVColumnType::Char ||
        valueOfText(text, definition.type, definition.length, NumberForm::Regional).fits ||
        std::ranges::any_of(table.codeTable(column).entries(), isTranslated))
        return {};
    return u" The maximum length is " + fromUtf8(std::to_string(definition.length)) + u".";
}

}  // namespace

CheckedText rvItemSetFromText(RVInstance& instance, std::optional<std::u16string_view> text, int row,
                              int column, TextChecks checks, NumberForm form) {
    const RVColumnDef& definition = instance.table->column(column);
    EditRules rules;
    if (checks != TextChecks::WithoutEditRules) rules = editRules(instance, column);
    const bool isTyped = checks == TextChecks::All && form == NumberForm::Regional;
    const std::uint32_t moves = instance.table->rowMoves;

    TextValue converted{{}, true};
    if (!rules.meansNull(text)) {
        const AtRow at(instance, row);
        converted = isTyped ? typedValue(instance, *text, row, column)
                            : valueOfText(*text, definition.type, definition.length, form);
    }
    // A text can also show null in the format of the field, such as "00/00/0000".
    const bool isEmpty = converted.fits && isNull(converted.value);
    bool missing = isEmpty && rules.required;
    bool passes = !missing && converted.fits &&
                  (isEmpty || !rules.onlyCodes || isCode(*instance.table, column, *text, converted.value)) &&
                  passesRule(instance, definition, text, converted.value, row);
    CheckedText checked{.ownerWasAsked = !passes, .isRounded = converted.isRounded};
    if (!passes) {
        // A text that was typed through a mask can be longer than its value, too.
        const bool isValue = text && !rules.isDropDownReport && !(isTyped && rules.isMask);
        const std::u16string advice =
            isValue ? explainLength(*instance.table, column, *text) : std::u16string();
        switch (rvItemError(instance, text, row, column, missing, {}, advice)) {
            case ItemErrorAnswer::Told:
            case ItemErrorAnswer::Refuse:
                checked.mayLeave = false;
                [[fallthrough]];
            case ItemErrorAnswer::RefuseLeave:
                checked.refused = true;
                return checked;
            case ItemErrorAnswer::Accept:
                break;
        }
    }
    const RVTableBlock& table = *instance.table;
    const RVRowRecord* record = table.row(row);
    const bool isThere = moves == table.rowMoves;  // otherwise another row may have this number
    if (!isThere || (record && !equalsItem(table, *record, column, converted.value)))
        checked.value = converted.value;
    return checked;
}

ItemErrorAnswer rvItemError(RVInstance& instance, std::optional<std::u16string_view> text, int row,
                            int column, bool required, std::u16string reason, const std::u16string& advice) {
    std::int32_t answer =
        notifyHost(instance, RVNotifyCode::ItemError,
                   {row + 1, instance.findColumnObject(column), text.value_or(std::u16string_view())});
    // The event handler may have changed the data source.
    if (column > instance.table->columnCount()) return ItemErrorAnswer::Refuse;
    if (answer >= 1 && answer <= 3) return static_cast<ItemErrorAnswer>(answer);

    const RVAttribute& message = instance.table->column(column).validationMessage;
    if (reason.empty() && instance.queryMode)
        reason = stringOrNotice(text_id::CriterionNotValid);
    else if (reason.empty() && message)
        reason = messageOf(instance, message, row, text);
    if (reason.empty() && required)
        reason = stringOrNotice(text_id::ValueRequired);
    else if (reason.empty())
        reason =
            *rvMessageFormat(text_id::ItemFailsValidation, {text.value_or(u"null!").substr(0, 80)}) + advice;
    showMessage(instance, reason);
    return ItemErrorAnswer::Told;
}

HostConsent askHostAboutItem(RVInstance& instance, int row, int column, std::u16string_view text) {
    if (instance.owner.running(RVNotifyCode::ItemChanged)) return HostConsent::Given;
    std::uint32_t moves = instance.table->rowMoves;
    std::int32_t answer = notifyHost(instance, RVNotifyCode::ItemChanged,
                                     {row + 1, instance.findColumnObject(column), text, column});
    if (answer == 1) return HostConsent::Refused;
    if (answer == 2) return HostConsent::RefusedLeave;
    return moves == instance.table->rowMoves ? HostConsent::Given : HostConsent::GivenElsewhere;
}

}  // namespace rowvane
