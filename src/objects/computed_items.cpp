/*
 * Lets host programs read computed fields by number, and finds the number for a name or an object.
 * The typed functions share one path that finds the field, checks the row, evaluates the
 * expression and turns a null value into a code. Reading a string takes this path only as a check
 * and then formats the value separately.
 */
#include "objects/computed_items.h"

#include <functional>
#include <utility>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "expr/compile.h"
#include "expr/evaluate.h"
#include "objects/compute_gob.h"
#include "platform/text/text.h"
#include "rowvane/codes.h"

namespace rowvane {

// Searches every band in order, and the first match wins. `number` must not be 0, because fields
// that got no number hold 0 too.
const RVComputeGob* rvComputeItemFind(const RVInstance& instance, int number) {
    for (const RVBand* band : instance.bands()) {
        for (auto& object : band->objects()) {
            if (object->kind() != RVGobKind::Compute) continue;
            auto& field = static_cast<const RVComputeGob&>(*object);
            if (field.number == number) return &field;
        }
    }
    return nullptr;
}

// A computed field without a number gives 0, just like an object that shows no column.
int itemNumber(const RVGob& object) {
    return object.kind() == RVGobKind::Compute ? static_cast<const RVComputeGob&>(object).number
                                               : object.tableColumn();
}

int columnNumber(const RVInstance& instance, std::u16string_view name) {
    // Only the part before a tab counts, so "Price\tx" becomes "price". Without a tab, `find`
    // returns npos and substr keeps the whole name.
    const std::u16string lower = toLower(name.substr(0, name.find(u'\t')));
    // Columns come first: if an object has the same name as a column, the column is found.
    if (int column = instance.table->findColumn(lower)) return column;
    const RVGob* object = instance.findObject(lower);
    return object ? itemNumber(*object) : 0;
}

namespace {

// Reads an item with one of the typed evaluation functions.
template <typename Value, typename Evaluate, typename IsNull>
int readItem(RVInstance& instance, int number, int row, Value& value, Evaluate evaluate, IsNull isNull) {
    const RVComputeGob* field = rvComputeItemFind(instance, number);
    // A field without a tree is reported like a missing one, which also protects the dereference
    // below.
    if (!field || !field->expression->tree) return RV_ERR_COLUMN;
    if (row < 0 || row >= instance.table->rowCount()) return RV_ERR_ROW;
    // `value` is assigned before the test, so it holds the null value when RV_ERR_NULL is
    // returned.
    value = evaluate(*field->expression->tree, RVExprEvalContext(instance, row));
    return isNull(value) ? RV_ERR_NULL : 0;
}

}  // namespace

int rvComputeItemGetDouble(RVInstance& instance, int number, int row, double& value) {
    return readItem(instance, number, row, value, rvExprEvalDouble,
                    [](double found) { return isNull(found); });
}
int rvComputeItemGetDecimal(RVInstance& instance, int number, int row, Decimal& value) {
    return readItem(instance, number, row, value, rvExprEvalDecimal, std::mem_fn(&Decimal::isNull));
}
int rvComputeItemGetDateTime(RVInstance& instance, int number, int row, DateTime& value) {
    return readItem(instance, number, row, value, rvExprEvalDateTime, std::mem_fn(&DateTime::isNull));
}

int rvComputeItemGetString(RVInstance& instance, int number, int row, std::u16string& text) {
    TextBuffer buffer;
    CellValue value;
    auto evaluate = [&](const RVExprNode& tree, const RVExprEvalContext& context) {
        return rvExprEvalValue(tree, context, buffer);
    };
    // Only the answer matters here; `value` isn't used afterwards. If there is an error or a null
    // value, `text` stays unchanged.
    int answer = readItem(instance, number, row, value, evaluate,
                          [](const CellValue& found) { return isNull(found); });
    if (answer != 0) return answer;
    // rvComputeFormatText takes the row from the instance, not from a parameter, so `at` must live
    // until the text is complete.
    const AtRow at(instance, row);
    rvComputeFormatText(text, instance, *rvComputeItemFind(instance, number));
    return 0;
}

int rvComputeItemGetLength(RVInstance& instance, int number) {
    const RVComputeGob* field = rvComputeItemFind(instance, number);
    return field && field->expression->tree ? rvExprWidthOf(instance, *field->expression->tree)
                                            : RV_ERR_COLUMN;
}

}  // namespace rowvane
