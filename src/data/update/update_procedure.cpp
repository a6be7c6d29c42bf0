#include <deque>
#include <utility>

#include "core/expression.h"
#include "core/gob.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/transaction.h"
#include "data/update/update_statements.h"
#include "expr/aggregate.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Exchanges the buffer of a row with the primary buffer while an expression is evaluated for the row, because
// expressions only read the primary buffer.
class ExchangedBuffers {
 public:
    ExchangedBuffers(RVUpdateContext& context)
        : rows_(context.rows.primary), other_(context.rows.buffer(context.at.buffer)) {
        if (&rows_ == &other_) return;
        // Aggregates must be computed for the visible rows, so update them first.
        bringAggregatesUpToDate(context.instance);
        std::swap(rows_, other_);
    }
    ~ExchangedBuffers() {
        if (&rows_ != &other_) std::swap(rows_, other_);
    }

 private:
    RVDataBuffer& rows_;
    RVDataBuffer& other_;
};

// Returns a computed field as it is displayed, or the value of an expression.
std::u16string computedText(RVUpdateContext& context, const RVMethodArg& argument) {
    ExchangedBuffers rows(context);
    std::u16string text;
    if (argument.source == RVMethodArg::Source::Expression) {
        if (argument.expression)
            text = rvExprEvalText(context.instance, *argument.expression, context.at.index);
    } else if (const RVGob* field = context.instance.findObject(toLower(argument.column))) {
        rvComputeItemGetString(context.instance, itemNumber(*field), context.at.index, text);
    }
    return text;
}

// The returned arguments refer to the strings in `texts`.
std::vector<DbArgument> bindArguments(RVUpdateContext& context, const std::vector<RVMethodArg>& declared,
                                      std::deque<std::u16string>& texts) {
    std::vector<DbArgument> arguments;
    arguments.reserve(declared.size());
    for (const RVMethodArg& argument : declared) {
        DbArgument& bound = arguments.emplace_back();
        bound.name = argument.name;
        bound.type = DbType::Text;
        bound.isOutput = argument.direction != RVMethodArg::Direction::In;
        switch (argument.source) {
            case RVMethodArg::Source::Column: {
                if (argument.columnNumber == 0) break;
                const RVColumnDef& definition = context.table.column(argument.columnNumber);
                CellVersion version = argument.original ? CellVersion::Original : CellVersion::Current;
                bound.value =
                    context.statement.parameter(context.row(), argument.columnNumber, version).value;
                bound.type = databaseType(definition.type);
                break;
            }
            case RVMethodArg::Source::Compute:
            case RVMethodArg::Source::Expression:
                texts.push_back(computedText(context, argument));
                if (!texts.back().empty()) bound.value = std::u16string_view(texts.back());
                break;
            case RVMethodArg::Source::Unused:
                bound.type = DbType::ULong;
                break;
        }
    }
    return arguments;
}

// Converts a number that the procedure returned as a string.
CellValue readNumber(std::u16string_view text) {
    Decimal value = shrDecimalFromText(text);
    return value.isNull() ? CellValue() : CellValue(value);
}

bool storeOutputs(RVUpdateContext& context, const std::vector<RVMethodArg>& declared,
                  const std::vector<DbArgument>& arguments) {
    if (context.freeKeys.isOffered(context.row())) return true;  // the next call returns the final values
    for (std::size_t i = 0; i < declared.size(); ++i) {
        int column = declared[i].columnNumber;
        if (!arguments[i].isOutput || column == 0) continue;
        CellValue value = arguments[i].value;
        RVColumnType type = context.table.column(column).type;
        auto* text = std::get_if<std::u16string_view>(&value);
        bool isNumber = type == RVColumnType::Number || type == RVColumnType::Decimal ||
                        type == RVColumnType::Real || type == RVColumnType::Long ||
                        type == RVColumnType::ULong;
        if (text && isNumber) value = readNumber(*text);
        if (context.rows.storeAnswer(context.row(), column, value, *context.written)) continue;
        context.statement.error = {-3, u"The procedure returned a value for \"" + declared[i].name +
                                           u"\" that its column can't hold."};
        return false;
    }
    return true;
}

}  // namespace

Sent rvProcCallMethod(RVUpdateContext& context, const RVUpdateMethod& method, std::int64_t& touched) {
    auto fail = [&](const Error& error) {
        context.statement.error = error;
        return Sent::Failed;
    };
    if (Status possible = context.database->canCallProcedures(); !possible) return fail(possible.error());
    context.statement.start(u"execute ");
    context.statement.text += method.name;
    context.statement.text += u' ';
    if (Sent shown = rvUpdateShowOwner(context, context.statement.text); shown != Sent::Done) {
        if (shown == Sent::Skipped) markSaved(context);
        return shown;
    }
    std::deque<std::u16string> texts;
    std::vector<DbArgument> arguments = bindArguments(context, method.arguments, texts);
    markSaved(context);
    auto called = context.database->callProcedure(method.name, arguments);
    if (!called) return fail(called.error());
    touched = *called;
    return storeOutputs(context, method.arguments, arguments) ? Sent::Done : Sent::Failed;
}

}  // namespace rowvane
