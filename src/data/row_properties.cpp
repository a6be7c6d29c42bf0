#include "data/row_properties.h"

#include "core/definition/describe_write.h"
#include "core/definition/report_properties.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/exchange/stored_rows.h"
#include "data/query/query_mode.h"
#include "data/retrieve/retrieve.h"
#include "expr/evaluate.h"

namespace rowvane {

namespace {

const RVInstance& report(const void* holder) {
    return *static_cast<const RVInstance*>(holder);
}

// Returns whether the query mode isn't available. It needs one plain select, one row for each detail band,
// and no nested reports.
bool hasNoCriteria(const void* holder) {
    const RVInstance& instance = report(holder);
    return instance.rowsPerDetail > 1 || instance.holdsReports() || !canChangeQueryMode(instance);
}

// Returns the rows as they are displayed, with tabs between the columns.
Answer describeData(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    if (!hasAllRows(instance)) return Answer::Failed;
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
    if (!hasAllRows(context.instance)) return Answer::Failed;
    answerText(context, u"");
    writeStoredRows(context, context.instance.table->data());  // the data, even in query mode
    return Answer::Done;
}

Answer modifyQueryMode(RVSyntaxContext& context, void*, const Attribute&) {
    const std::optional<bool> wanted = readYesNo(context);
    RVInstance& instance = context.instance;
    if (!wanted) return Answer::Failed;
    return *wanted == instance.queryMode || rvQueryModeToggle(instance) ? Answer::Done : Answer::Failed;
}

Answer describeQuerySort(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVQueryCriteria* criteria = report(holder).table->criteria.get();
    const bool sorts = criteria && criteria->sorts;
    answerText(context, !sorts ? u"no" : criteria->sortByName ? u"name" : u"yes");
    return Answer::Done;
}

// Reads yes, no or "name". With "name", the generated ORDER BY contains column names instead of column
// numbers.
Answer modifyQuerySort(RVSyntaxContext& context, void*, const Attribute&) {
    RVInstance& instance = context.instance;
    const bool byName = context.tokens.matchWord(u"name");
    const std::optional<bool> wanted = byName ? true : readYesNo(context);
    if (!wanted) return Answer::Failed;
    const auto& criteria = instance.table->criteria;
    if (*wanted != (criteria && criteria->sorts) && !rvQuerySortToggle(instance)) return Answer::Failed;
    if (criteria) criteria->sortByName = byName;
    return Answer::Done;
}

Answer modifyQueryClear(RVSyntaxContext& context, void*, const Attribute&) {
    if (!readYesNo(context).value_or(false)) return Answer::Failed;
    rvQueryClear(context.instance);
    return Answer::Done;
}

bool& asNeeded(RVInstance& instance) {
    return instance.table->source.retrieveAsNeeded;
}

// Retrieves the remaining rows when the option is turned off.
Answer modifyAsNeeded(RVSyntaxContext& context, void*, const Attribute&) {
    const std::optional<bool> wanted = readYesNo(context);
    if (!wanted) return Answer::Failed;
    if (!*wanted && asNeeded(context.instance)) rvRetrieveContinue(context.instance, MoreRows::All);
    asNeeded(context.instance) = *wanted;
    return Answer::Done;
}

// --- The memory usage of the rows

RowMemory::Usage rowMemory(const RVInstance& instance) {
    return instance.table->data().memory().usage();
}

Answer describeStorage(RVDescribeContext& context, void* holder, const Attribute&) {
    answerNumber(context, static_cast<std::int64_t>(rowMemory(report(holder)).total));
    return Answer::Done;
}

Answer describeFullStorage(RVDescribeContext& context, void* holder, const Attribute&) {
    const RowMemory::Usage usage = rowMemory(report(holder));
    std::u16string text;
    for (auto [name, size] : {std::pair{u"Total:", usage.total},
                              {u",Count:", usage.chunks},
                              {u",Alloc:", usage.total - usage.free},
                              {u",Free:", usage.free}}) {
        text += name;
        writeNumber(text, static_cast<std::int64_t>(size));
    }
    answerText(context, text);
    return Answer::Done;
}

std::int32_t& storagePageSize(RVInstance& instance) {
    return instance.table->data().memory().leastChunk;
}
constexpr Choice pageSizes[] = {{u"default", 8192}, {u"medium", 32767}, {u"large", 65535}};

constexpr AttributeHooks retrieveAsNeeded = {.modify = modifyAsNeeded},
                         shownData = {.describe = describeData},
                         storedRows = {.describe = describeStoredRows},
                         queryMode = {.modify = modifyQueryMode},
                         querySort = {.describe = describeQuerySort, .modify = modifyQuerySort},
                         queryClear = {.modify = modifyQueryClear}, storage = {.describe = describeStorage},
                         fullStorage = {.describe = describeFullStorage};

constexpr Attribute rows[] = {
    readOnlyProperty(u"data", &shownData),
    {.name = u"queryclear",
     .form = Form::YesNo,
     .fixedIf = hasNoCriteria,
     .listed = false,
     .hooks = &queryClear},
    {.name = u"querymode",
     .field = at<&RVInstance::queryMode>(),
     .form = Form::YesNo,
     .fixedIf = hasNoCriteria,
     .hooks = &queryMode},
    {.name = u"querysort", .form = Form::YesNo, .fixedIf = hasNoCriteria, .hooks = &querySort},
    {.name = u"retrieve.asneeded",
     .field = at<RVInstance, asNeeded>(),
     .form = Form::YesNo,
     .whose = Whose::Both,
     .hooks = &retrieveAsNeeded},
    readOnlyProperty(u"storage", &storage),
    readOnlyProperty(u"storagefull", &fullStorage),
    {.name = u"storagepagesize",
     .field = at<RVInstance, storagePageSize>(),
     .form = Form::Choice,
     .choices = pageSizes,
     .absent = u"default"},
    readOnlyProperty(u"syntax.data", &storedRows),
};

}  // namespace

const AttributeTable& rowProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
