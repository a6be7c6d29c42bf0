#include "paint/view_properties.h"

#include <algorithm>

#include "core/control_view.h"
#include "core/definition/describe_write.h"
#include "core/definition/report_properties.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "expr/page_layout.h"
#include "layout/report_root.h"
#include "paint/report_view.h"

namespace rowvane {

namespace {

template <std::int32_t RVTableBlock::*row>
Answer describeVisibleRow(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const RVTableBlock& table = *instance.table;
    if (instance.view)
        instance.view->bringUpToDate();
    else
        findShownRows(instance);
    answerNumber(context, std::min(table.*row + 1, table.rowCount()));
    return Answer::Done;
}

// Returns the numbers of the columns and computed fields, from left to right.
Answer describeGridColumns(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& root = static_cast<const RVReportRoot&>(*(*static_cast<const RVInstance*>(holder)).root);
    std::u16string numbers;
    for (const RVGridColumnOrder::Column& column : root.gridColumns.columns()) {
        if (!numbers.empty()) numbers += u'\t';
        writeNumber(numbers, itemNumber(*column.key));
    }
    answerText(context, numbers.empty() ? u"?" : std::u16string_view(numbers));
    return Answer::Done;
}

constexpr AttributeHooks gridColumns = {.describe = describeGridColumns},
                         firstRow = {.describe = describeVisibleRow<&RVTableBlock::firstVisibleRow>},
                         lastRow = {.describe = describeVisibleRow<&RVTableBlock::lastVisibleRow>};

constexpr Attribute rows[] = {
    readOnlyProperty(u"firstrowonpage", &firstRow),
    readOnlyProperty(u"lastrowonpage", &lastRow),
    {.name = u"table.gridcolumns",
     .inModify = false,
     .listed = false,
     .whose = Whose::Definition,
     .hooks = &gridColumns},
};

}  // namespace

const AttributeTable& viewProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
