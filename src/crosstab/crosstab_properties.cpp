#include "crosstab/crosstab_properties.h"

#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/crosstab_root.h"
#include "crosstab/crosstab_source.h"
#include "objects/crosstab_gob.h"

namespace rowvane {

namespace {

template <auto list>
Answer describeCrosstabList(RVDescribeContext& context, void*, const Attribute&) {
    const RVCrosstabGob* crosstab = findCrosstab(context.instance);
    if (crosstab) answerExpression(context, crosstab->*list);
    return crosstab ? Answer::Done : Answer::Failed;
}

// Compiles a list. It refers to the columns that the database returns. If they aren't known yet, the next
// retrieve checks the list.
RVAttribute compileList(RVInstance& instance, const RVCrosstabGob& crosstab, std::u16string_view text) {
    RVCrosstabRV* root = crosstabRoot(instance);
    if (RVInstance* source = root ? sourceColumns(*root) : nullptr)
        return rvExprCompile(*source, text, RootKind::List, Split::Whole);
    if (!crosstab.crosstabOnly && instance.table->columnCount() > 0)
        return rvExprCompile(instance, text, RootKind::List, Split::Whole);
    return std::make_shared<RVExprRoot>(RootKind::List, std::u16string(text));
}

// Changes a list. After this, the columns are generated from the rows.
template <auto list>
Answer modifyCrosstabList(RVSyntaxContext& context, void*, const Attribute&) {
    RVInstance& instance = context.instance;
    RVCrosstabGob* crosstab = findCrosstab(instance);
    const std::optional<std::u16string> text = crosstab ? readString(context) : std::nullopt;
    if (!text || text->empty()) return Answer::Failed;
    RVAttribute compiled = compileList(instance, *crosstab, *text);
    if (!compiled) return Answer::Failed;
    crosstab->*list = std::move(compiled);
    instance.crosstabDynamic = true;
    return Answer::Done;
}
template <auto list>
constexpr AttributeHooks crosstabHooks = {.describe = describeCrosstabList<list>,
                                          .modify = modifyCrosstabList<list>};

Answer describeSourceNames(RVDescribeContext& context, void*, const Attribute&) {
    const RVCrosstabGob* crosstab = findCrosstab(context.instance);
    if (crosstab) answerText(context, crosstab->sourceNames);
    return crosstab ? Answer::Done : Answer::Failed;
}

Answer modifySourceNames(RVSyntaxContext& context, void*, const Attribute&) {
    RVCrosstabGob* crosstab = findCrosstab(context.instance);
    std::optional<std::u16string> names = crosstab ? readString(context) : std::nullopt;
    if (!names) return Answer::Failed;
    crosstab->sourceNames = std::move(*names);
    const RVCrosstabRV* root = crosstabRoot(context.instance);
    if (root && root->source) crosstab->nameColumns(*root->source->table);
    return Answer::Done;
}

// This property only exists after columns were generated from a definition.
Answer describeStaticMode(RVDescribeContext& context, void*, const Attribute&) {
    const RVCrosstabRV* crosstab = crosstabRoot(context.instance);
    if (!crosstab || !crosstab->definition) return Answer::Failed;
    answerYesNo(context, crosstab->staticMode);
    return Answer::Done;
}

// The remaining statements are ignored, because they were written for the other mode.
Answer modifyStaticMode(RVSyntaxContext& context, void*, const Attribute&) {
    RVCrosstabRV* crosstab = crosstabRoot(context.instance);
    const std::optional<bool> isStatic = crosstab && crosstab->definition ? readYesNo(context) : std::nullopt;
    if (!isStatic) return Answer::Failed;
    crosstab->staticMode = *isStatic;
    context.stop = true;
    return Answer::Done;
}
constexpr AttributeHooks sourceNames = {.describe = describeSourceNames, .modify = modifySourceNames},
                         staticMode = {.describe = describeStaticMode, .modify = modifyStaticMode};

}  // namespace

const AttributeTable& crosstabProperties() {
    constexpr Effect changed = Effect::CrosstabRebuild;
    static constexpr Attribute rows[] = {
        {.name = u"crosstab.columns", .effects = changed, .hooks = &crosstabHooks<&RVCrosstabGob::columns>},
        {.name = u"crosstab.rows", .effects = changed, .hooks = &crosstabHooks<&RVCrosstabGob::rows>},
        {.name = u"crosstab.sourcenames", .hooks = &sourceNames},
        {.name = u"crosstab.staticmode", .hooks = &staticMode},
        {.name = u"crosstab.values", .effects = changed, .hooks = &crosstabHooks<&RVCrosstabGob::values>},
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
