#include <algorithm>
#include <utility>

#include "core/attributes/value_text.h"
#include "core/control_view.h"
#include "core/definition/describe.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/retrieve/retrieve.h"
#include "expr/compile.h"
#include "expr/depends.h"
#include "expr/evaluate.h"
#include "platform/settings.h"

namespace rowvane {

namespace {

int insideRows(const RVInstance& instance, int row) {
    int count = instance.table ? instance.table->rowCount() : 0;
    return std::clamp(row, 0, std::max(0, count - 1));
}

// Returns the column type by which a result is formatted.
RVColumnType formatType(RVExprType type, const CellValue& value) {
    switch (type) {
        case RVExprType::Number:
            return RVColumnType::Number;
        case RVExprType::Decimal:
            return RVColumnType::Decimal;
        case RVExprType::Time:
            return RVColumnType::Time;
        case RVExprType::DateTime: {
            auto* dateTime = std::get_if<DateTime>(&value);
            return dateTime && !dateTime->hasTime() ? RVColumnType::Date : RVColumnType::DateTime;
        }
        default:
            return RVColumnType::Char;
    }
}

// Returns the short date format of the user, but with two digits for day and month, and four for the year.
std::u16string typedDateFormat() {
    std::u16string format;
    char16_t last = 0;
    for (char16_t sign : settings().regional().shortDate) {
        char16_t letter = sign | 0x20;
        bool part = letter == u'd' || letter == u'm' || letter == u'y';
        if (part && letter == last) continue;
        last = part ? letter : u'\0';
        format.append(part ? (letter == u'y' ? 4 : 2) : 1, part ? letter : sign);
    }
    return format;
}

// Returns whether the result also depends on rows that haven't been retrieved yet.
bool needsAllRows(const RVExprNode& tree) {
    bool found = false;
    visitNodes(tree, [&found](const RVExprNode& node) {
        found = found || isAggregate(node.opcode) || node.opcode == RVExprOpcode::PageCount;
        return !found;
    });
    return found;
}

}  // namespace

std::u16string rvExprEvalText(RVInstance& instance, const RVExprRoot& root, std::int32_t row) {
    if (!root.tree) {  // it didn't compile
        auto* literal = std::get_if<std::u16string>(&root.literal);
        return literal ? *literal : std::u16string();
    }
    return rvExprEvalText(instance, *root.tree, row);
}

std::u16string rvExprEvalText(RVInstance& instance, const RVExprNode& tree, std::int32_t row) {
    row = insideRows(instance, row);
    TextBuffer buffer;
    CellValue value = rvExprEvalValue(tree, RVExprEvalContext(instance, row), buffer);
    RVColumnType type = formatType(rvExprStaticType(tree), value);
    std::u16string format;
    if (type == RVColumnType::Date) format = typedDateFormat();
    if (type == RVColumnType::DateTime) format = typedDateFormat() + u" [time]";
    std::u16string text;
    if (isNull(value)) return text;
    rvValueFormatText(text, value, type, format);
    // The format doesn't contain the fractions of a second.
    if (type == RVColumnType::DateTime) appendMicroseconds(text, std::get<DateTime>(value));
    return text;
}

std::optional<std::u16string> evaluateText(RVInstance& instance, std::u16string_view expression, int row) {
    RVAttribute root = rvExprForRequest(instance, expression, RootKind::Any);
    // Groups and pages may be outdated. While they are updated, an event handler can change objects that the
    // expression refers to, so compile it again.
    if (root && root->tree && instance.view && !rvExprIsOfRow(*root->tree, instance)) {
        instance.view->bringUpToDate();
        root = rvExprForRequest(instance, expression, RootKind::Any);
    }
    if (!root) return std::nullopt;
    // Aggregates need all rows.
    if (root->tree && needsAllRows(*root->tree) && !hasAllRows(instance)) return std::nullopt;
    if (rvDependencies(instance).sums && instance.table) (void)retrieveRest(instance);
    const AtRow at(instance, insideRows(instance, row - 1));
    return rvExprEvalText(instance, *root, instance.evaluation.row);
}

}  // namespace rowvane
