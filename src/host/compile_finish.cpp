#include "core/definition/compile_finish.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "core/attributes/display_formats.h"
#include "core/definition/describe_write.h"
#include "core/definition/statement.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_root.h"
#include "expr/compile.h"
#include "layout/report_root.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "objects/crosstab_gob.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

std::unique_ptr<RVGob> computedField(RVInstance& instance, RVColumnGob& column) {
    auto field = std::make_unique<RVComputeGob>();
    // Copy the members that all kinds of objects have.
    static_cast<GobCommon&>(*field) = std::move(static_cast<GobCommon&>(column));
    field->expression = column.compute;
    field->color = column.color;
    field->alignment = column.alignment;
    field->font = column.font;
    field->background = column.background;
    field->htmlLink = column.htmlLink;
    field->htmlValue = column.htmlValue;
    field->format = column.format ? column.format : rvGobDefaultFormat(field->valueType());
    field->takeNumber(instance);
    return field;
}

// Converts computed columns to computed fields. They are numbered in the order of the columns, wherever their
// objects are.
void convertComputedColumns(RVInstance& instance) {
    std::multimap<int, std::shared_ptr<RVGob>*> computed;
    for (RVBand* band : instance.bands()) {
        band->replaceObjects([&](std::shared_ptr<RVGob>& object) {
            if (object->kind() != RVGobKind::Column) return;
            const auto& column = static_cast<RVColumnGob&>(*object);
            if (column.compute) computed.emplace(-column.column, &object);
        });
    }
    for (auto& [column, object] : computed) {
        instance.forgetName(**object);
        *object = computedField(instance, static_cast<RVColumnGob&>(**object));
        instance.enterName(**object);
    }
}

// Creates an invisible field for each computed column whose name no object has. Expressions can then refer to
// the column by its own name. Written definitions contain these fields, too.
void nameComputedColumns(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    for (const RVColumnDef& column : context.computedColumns) {
        const std::u16string name = toLower(column.name);
        if (name.empty() || instance.findObject(name) || instance.table->findColumn(name) > 0) continue;
        std::u16string text = u"band=detail x=\"0\" y=\"0\" height=\"0\" width=\"0\" visible=\"0\" ";
        writeWord(text, u"name", name);
        writeQuoted(text, u"expression", column.compute->source);
        RVSyntaxContext field(instance, text, RVSyntaxContext::Mode::Definition);
        findStatement(u"compute")->read(field, 1);
        std::ranges::move(field.placeholders, std::back_inserter(context.placeholders));
    }
}

void note(RVInstance& instance, const std::u16string& source, const std::u16string& fault) {
    if (fault.empty() || source.empty()) return;
    const std::u16string line = source + u": " + fault;
    // The expressions of a crosstab are checked each time its columns change.
    if ((u'\n' + instance.messageText + u'\n').find(u'\n' + line + u'\n') != std::u16string::npos) return;
    if (!instance.messageText.empty()) instance.messageText += u'\n';
    instance.messageText += line;
}

void noteSort(RVInstance& instance, const std::vector<SortKey>& keys) {
    const auto isText = [](const SortKey& key) { return key.expression->placeholder; };
    if (std::ranges::none_of(keys, isText)) return;
    const std::u16string order = sortText(keys);
    std::u16string fault;
    rvExprCompileSortKeys(instance, order, &fault);
    note(instance, order, fault);
}

// Lists invalid expressions in the message of the control. The report works without them.
void noteWrongExpressions(const RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    const bool isCrosstab = findCrosstab(instance) != nullptr;
    for (const RVAttribute& attribute : context.placeholders) {
        if (!attribute->placeholder) continue;                     // it has been compiled in the meantime
        if (attribute == instance.table->source.filter) continue;  // noted below
        const RootKind kind = attribute->kind;
        if (isCrosstab && kind == RootKind::List)
            continue;  // these names refer to columns of its data source
        note(instance, attribute->source,
             expressionFault(instance, attribute->source, kind, splitInDefinition(kind)));
    }
    const bool hasAllColumns =
        instance.style != RVPresentationStyle::Crosstab || !instance.table->source.crosstabData.empty();
    if (hasAllColumns) noteWrongOrder(instance);
    for (const auto& group : instance.groups) noteSort(instance, group->sort);
    const auto noteFormat = [&](const RVAttribute& format, RVColumnType type) {
        if (format && format->isLiteral() && !isDisplayFormat(format->source, type))
            note(instance, format->source, u"This is no display format for such values.");
    };
    for (const RVBand* band : instance.bands()) {
        for (const auto& object : band->objects()) {
            if (object->kind() == RVGobKind::Column) {
                const auto& column = static_cast<const RVColumnGob&>(*object);
                noteFormat(column.format, instance.table->column(column.column).type);
            } else if (object->kind() == RVGobKind::Compute) {
                const auto& field = static_cast<const RVComputeGob&>(*object);
                noteFormat(field.format, field.valueType());
            }
        }
    }
}

}  // namespace

void noteWrongOrder(RVInstance& instance) {
    const RVTableSource& source = instance.table->source;
    if (const RVAttribute& filter = source.filter; filter && filter->placeholder)
        note(instance, filter->source,
             expressionFault(instance, filter->source, filter->kind, splitInDefinition(filter->kind)));
    noteSort(instance, source.sort);
}

bool finishDefinition(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    // The columns under the headings are results. Expressions use the names of the columns in the data
    // source.
    const RVCrosstabGob* crosstab = findCrosstab(instance);
    if (crosstab && !crosstab->crosstabOnly && instance.table->source.crosstabData.empty())
        crosstab->nameColumns(*instance.table);
    for (std::size_t i = 0; i < instance.groups.size(); ++i) {
        RVGroup& group = *instance.groups[i];
        group.level = group.header->groupLevel = group.trailer->groupLevel = static_cast<int>(i);
    }
    // Compile these expressions last, because they can refer to computed fields that were columns.
    convertComputedColumns(instance);
    nameComputedColumns(context);
    compileWaiting(context);
    noteWrongExpressions(context);
    return true;
}

std::unique_ptr<RVRowvane> makeRoot(RVInstance& instance) {
    if (instance.style == RVPresentationStyle::Crosstab) return std::make_unique<RVCrosstabRV>(instance);
    return std::make_unique<RVReportRoot>(instance);
}

}  // namespace rowvane
