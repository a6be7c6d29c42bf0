#include <algorithm>

#include "core/attribute_table.h"
#include "core/control_view.h"
#include "core/describe.h"
#include "core/describe_write.h"
#include "core/instance.h"
#include "core/report_attributes.h"
#include "core/table_block.h"
#include "data/stored_rows.h"
#include "expr/evaluate.h"

// The report-level properties that no statement of a definition has: what a running control shows, and how.

namespace rowvane {

namespace {

constexpr Effect scaled = Effect::Relayout | Effect::RowHeights | Effect::ReportWidth;

const RVInstance& report(void* holder) {
    return *static_cast<const RVInstance*>(holder);
}

Answer describeColumnCount(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVTableBlock& table = *report(holder).table;
    int count = 0;
    for (int column = 1; column <= table.columnCount(); ++column) count += !table.column(column).destroyed;
    answerNumber(context, count);
    return Answer::Done;
}

template <std::int32_t RVTableBlock::*row>
Answer describeVisibleRow(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVTableBlock& table = *report(holder).table;
    if (report(holder).view) report(holder).view->bringUpToDate();
    answerNumber(context, std::min(table.*row + 1, table.rowCount()));
    return Answer::Done;
}

// The rows as people see them, with tabs between the columns.
Answer describeData(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const RVTableBlock& table = *instance.table;
    if (table.rowCount() == 0) return Answer::Done;
    answerText(context, u"");
    std::u16string& out = context.output;
    for (int row = 0; row < table.rowCount(); ++row) {
        if (row > 0) out += u"\r\n";
        bool first = true;
        for (int column = 1; column <= table.columnCount(); ++column) {
            const RVColumnDef& definition = table.column(column);
            if (definition.destroyed || definition.type == RVColumnType::Blob) continue;
            if (!std::exchange(first, false)) out += u'\t';
            out += itemDisplayText(instance, row, column);
        }
    }
    return Answer::Done;
}

Answer describeStoredRows(RVDescribeContext& context, void*, const Attribute&) {
    answerText(context, u"");
    writeStoredRows(context);
    return Answer::Done;
}

constexpr AttributeWays columnCount = {.describe = describeColumnCount},
                        firstRow = {.describe = describeVisibleRow<&RVTableBlock::firstVisibleRow>},
                        lastRow = {.describe = describeVisibleRow<&RVTableBlock::lastVisibleRow>},
                        data = {.describe = describeData}, storedRows = {.describe = describeStoredRows};

const AttributeTable& runningAttributes() {
    static constexpr Attribute rows[] = {{.name = u"column.count", .inModify = false, .ways = &columnCount},
                                         {.name = u"data", .inModify = false, .ways = &data},
                                         {.name = u"syntax.data", .inModify = false, .ways = &storedRows},
                                         {.name = u"firstrowonpage", .inModify = false, .ways = &firstRow},
                                         {.name = u"lastrowonpage", .inModify = false, .ways = &lastRow},
                                         {.name = u"print.preview",
                                          .field = at < RVInstance,
                                          [](RVInstance & i) -> auto& {return i.print.preview;
}
> (), .form = Form::YesNo, .effects = scaled
}  // namespace
, {.name = u"print.preview.rulers",
   .field = at < RVInstance,
   [](RVInstance& i) -> auto& {return i.print.previewRulers;
}  // namespace rowvane
> (), .form = Form::YesNo, .effects = scaled
}
, {.name = u"print.preview.zoom",
   .field = at < RVInstance,
   [](RVInstance& i) -> auto& {return i.print.previewZoom;
}
> (), .form = Form::Integer, .most = 32000, .keepsOnBadNumber = true, .effects = scaled
}
, {.name = u"querymode", .field = at<&RVInstance::queryMode>(), .form = Form::YesNo, .inModify = false},
    {.name = u"readonly",
     .field = at<&RVInstance::readOnly>(),
     .form = Form::YesNo,
     .effects = Effect::Repaint},
    {.name = u"syntax.modified", .field = at<&RVInstance::syntaxModified>(), .form = Form::YesNo},
    {.name = u"zoom",
     .field = at<&RVInstance::zoom>(),
     .form = Form::Integer,
     .least = 1,
     .most = 32000,
     .keepsOnBadNumber = true,
     .effects = scaled},
}
;
static const AttributeTable table{std::span(rows)};
return table;
}

}  // namespace

Answer describeRunning(RVDescribeContext& context, std::u16string_view property) {
    return describeAttribute(context, runningAttributes(), &context.instance, property);
}

Answer modifyRunning(RVSyntaxContext& context, std::u16string_view property) {
    return modifyAttribute(context, runningAttributes(), &context.instance, property);
}

}  // namespace rowvane
