#include <cstddef>
#include <cstdint>
#include <string>

#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluate.h"

// Any text must compile or be refused, and compiled expressions must have a value in each row.

using namespace rowvane;

namespace {

RVInstance& report() {
    static RVInstance instance;
    if (instance.table) return instance;
    instance.table = makeOwned<RVTableBlock>();
    constexpr RVColumnType types[] = {RVColumnType::Long, RVColumnType::Char, RVColumnType::DateTime,
                                      RVColumnType::Decimal};
    constexpr const char16_t* names[] = {u"a", u"b", u"c", u"d"};
    for (int i = 0; i < 4; ++i) {
        RVColumnDef column;
        column.name = names[i];
        column.type = types[i];
        instance.table->addColumn(std::move(column));
    }
    RowSet& rows = instance.table->rows();
    for (int i = 0; i < 2; ++i) {
        RVRowRecord* row = rows.newRow();
        rows.storeValue(*row, 1, i);
        if (i > 0) rows.storeValue(*row, 2, std::u16string_view(u"text"));
        rows.primary.push_back(row);
    }
    return instance;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    RVInstance& instance = report();
    std::u16string text(data, data + size);
    RVAttribute root = rvExprCompile(instance, text, RootKind::Any, Split::Whole);
    if (!root) return 0;
    for (int row = -1; row < 3; ++row) {
        RVExprEvalContext context(instance, row);
        TextBuffer buffer;
        rvExprEvalDouble(*root->tree, context);
        rvExprEvalDecimal(*root->tree, context);
        rvExprEvalDateTime(*root->tree, context);
        rvExprEvalBoolean(*root->tree, context);
        rvExprEvalString(*root->tree, context, buffer);
    }
    return 0;
}
