/*
 * Computes the crosstab functions, which combine values across the columns of one record instead
 * of down the rows. The report's root tells which columns hold the wanted value, forColumns visits
 * them, and the totals gathered on the way supply whichever result the opcode asks for. Doubles
 * and decimals run through separate but parallel functions.
 */
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluator.h"
#include "platform/values/decimal.h"
#include "platform/values/double_sum.h"

namespace rowvane {

using Op = RVExprOpcode;

namespace {

// The plain form matches a column by the number of its crosstab value. The header form also
// compares a level and a text, which narrows the match to columns under a certain heading.
bool takesPart(const RVExprNode& node, const RVRowvane& root, int column) {
    if (infoOf(node.opcode).layout == NodeLayout::CrosstabValue)
        return root.holdsCrosstabValue(column, node.column);
    return root.holdsCrosstabValue(column, node.column, node.level, node.text());
}

// Calls add(column) for the columns of the current row that hold the function's crosstab value.
template <typename Add>
void forColumns(const RVExprNode& node, const RVExprEvalContext& context, Add&& add) {
    // Controls that share rows read the meaning of the columns from the control that owns them.
    const RVInstance* primary = context.table->sharePrimary;
    const RVRowvane* root = (primary ? *primary : context.instance).root.get();
    // Columns count from 1. Without a root the loop doesn't run, and the totals stay as if no
    // value had been found.
    for (int column = 1; root && column <= context.table->columnCount(); ++column)
        if (takesPart(node, *root, column)) add(column);
}

struct Totals {
    DoubleSum sum;
    double count = 0, least = nullNumber, greatest = nullNumber;
};

struct DecimalTotals {
    Decimal sum = shrDecimalFromLong(0), least, greatest;
    int count = 0;
};

}  // namespace

double crosstabNumber(const RVExprNode& node, const RVExprEvalContext& context) {
    auto* record = context.record(node.rowOffset);
    // Without a record at this offset the result is null, even for a count. A record without
    // matching values gives a count of 0.
    if (!record) return nullNumber;
    Totals totals;
    forColumns(node, context, [&](int column) {
        double value = context.table->number(*record, column);
        // Nulls are neither added nor counted: 4, null and 8 give an average of 12 / 2 = 6.
        if (isNull(value)) return;
        totals.sum.add(value);
        // The count test lets the first value replace the initial null, which is no meaningful
        // limit to compare with.
        if (totals.count == 0 || value < totals.least) totals.least = value;
        if (totals.count == 0 || value > totals.greatest) totals.greatest = value;
        ++totals.count;
    });
    switch (node.opcode) {
        case Op::CrosstabSum:
        case Op::CrosstabHeaderSum:
            return totals.sum.value();
        case Op::CrosstabAverage:
        case Op::CrosstabHeaderAverage:
            return totals.count == 0 ? nullNumber : totals.sum.value() / totals.count;
        case Op::CrosstabCount:
        case Op::CrosstabHeaderCount:
            return totals.count;
        case Op::CrosstabMin:
        case Op::CrosstabHeaderMin:
            return totals.least;
        default:
            return totals.greatest;
    }
}

Decimal crosstabDecimal(const RVExprNode& node, const RVExprEvalContext& context) {
    auto* record = context.record(node.rowOffset);
    if (!record) return {};
    DecimalTotals totals;
    forColumns(node, context, [&](int column) {
        // Matching columns of another type are skipped before the decimal is read, so they don't
        // affect the average's count either.
        if (context.table->column(column).type != RVColumnType::Decimal) return;
        Decimal value = context.table->decimal(*record, column);
        if (value.isNull()) return;
        totals.sum = totals.sum + value;
        if (totals.count == 0 || value < totals.least) totals.least = value;
        if (totals.count == 0 || value > totals.greatest) totals.greatest = value;
        ++totals.count;
    });
    switch (node.opcode) {
        case Op::CrosstabSumDecimal:
        case Op::CrosstabHeaderSumDecimal:
            // The sum starts at zero, so a record without values gives 0 here, while the average,
            // least and greatest are default Decimals.
            return totals.sum;
        case Op::CrosstabAverageDecimal:
        case Op::CrosstabHeaderAverageDecimal:
            return totals.count == 0 ? Decimal() : totals.sum / shrDecimalFromLong(totals.count);
        case Op::CrosstabMinDecimal:
        case Op::CrosstabHeaderMinDecimal:
            return totals.least;
        default:
            return totals.greatest;
    }
}

}  // namespace rowvane
