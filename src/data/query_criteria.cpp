#include "data/query_criteria.h"

#include "core/instance.h"
#include "core/table_block.h"
#include "data/edit_rules.h"
#include "data/item_text.h"
#include "data/row_events.h"
#include "platform/settings.h"
#include "platform/text.h"

namespace rowvane {

namespace {

// A criterion that is a keyword is looked for as a word.
bool isKeyword(std::u16string_view text) {
    for (std::u16string_view word : {u"and", u"or", u"in", u"like"})
        if (equalCaseBlind(text, word)) return true;
    return false;
}

bool isNumeric(RVColumnType type) {
    return type == RVColumnType::Number || type == RVColumnType::Decimal || type == RVColumnType::Long ||
           type == RVColumnType::ULong || type == RVColumnType::Real;
}

bool isCriterion(RVInstance& instance, const std::u16string& text, int column, int row) {
    if (rvQueryCriterionParse(instance, text, column, row)) return true;
    if (!isNumeric(instance.table->column(column).type)) return false;
    // Numbers may have the user's decimal mark; what is kept is the text as typed.
    std::u16string withPoints = text;
    std::replace(withPoints.begin(), withPoints.end(), settings().regional().decimalMark, u'.');
    return withPoints != text && rvQueryCriterionParse(instance, withPoints, column, row);
}

}  // namespace

bool rvQueryCriteriaValidate(RVInstance& instance, std::optional<std::u16string> text, int column, int row) {
    if (!text) {
        if (!instance.editorChanged) return true;
        text = instance.root->editValueText();
    }
    if (text &&
        (equalCaseBlind(*text, u"null!") || (text->empty() && editRules(instance, column).emptyIsNull)))
        text.reset();
    if (text && isKeyword(*text)) text = u"'" + *text + u"'";

    if (!isCriterion(instance, text.value_or(u""), column, row)) {
        switch (rvItemError(instance, text, row, column, false)) {
            case ItemErrorAnswer::Told:
            case ItemErrorAnswer::Refuse:
                return false;
            case ItemErrorAnswer::RefuseLeave:
                text.reset();
                break;
            case ItemErrorAnswer::Accept:
                break;
        }
    }
    switch (askOwnerAboutItem(instance, row, column, text.value_or(u""))) {
        case OwnerConsent::Refused:
            return rvItemError(instance, text, row, column, false) != ItemErrorAnswer::Accept;
        case OwnerConsent::RefusedLeave:
            instance.editorChanged = false;
            return true;
        case OwnerConsent::Given:
            break;
    }
    RVTableBlock& table = *instance.table;
    table.rows().storeValue(*table.row(row), column, text ? CellValue(*text) : CellValue());
    instance.editorChanged = false;
    itemChanged(instance, row, column);
    return true;
}

}  // namespace rowvane
