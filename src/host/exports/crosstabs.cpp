#include "rowvane/definitions.h"

#include "core/definition/compile.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/cross_table.h"
#include "crosstab/crosstab_change.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/crosstab_from_report.h"
#include "crosstab/crosstab_requests.h"
#include "crosstab/crosstab_root.h"
#include "crosstab/crosstab_source.h"
#include "data/retrieve/result_columns.h"
#include "data/retrieve/retrieve.h"
#include "dialogs/crosstab_dialog.h"
#include "host/api_frame.h"
#include "objects/crosstab_gob.h"

// Crosstabs that are generated from other reports.

using namespace rowvane;

namespace {

RVHandle makeControl(const RVInstance& from, std::u16string_view definition, RVHandle* made) {
    constexpr std::uint32_t hidden = 0x80000000;  // a top-level window that isn't visible
    if (made) *made = nullptr;
    std::u16string error;
    auto instance = compileFor(from, definition, &error);
    if (!instance) return nullptr;
    instance->table->transaction.bound = from.table->transaction.bound;
    instance->selectedMouse = instance->gridColumnMove = false;
    const RVHandle control = handleOf(*instance);
    const RVHandle window =
        rvCreateWindow(nullptr, nullptr, hidden, 0, 0, 0, 0, nullptr, 0, nullptr, control);
    if (!window) return nullptr;
    (void)instance.release();  // the window owns it now
    if (made) *made = control;
    return window;
}

CrosstabLists listsOf(const char16_t* columns, const char16_t* rows, const char16_t* values) {
    return {std::u16string(textOf(columns)), std::u16string(textOf(rows)), std::u16string(textOf(values))};
}

// Returns the definition of a crosstab. Its columns either stay the same, or depend on the rows.
std::u16string definitionOf(RVInstance& crosstab, CrosstabColumns columns) {
    return columns == CrosstabColumns::Stay ? staticDefinition(crosstab)
                                            : describeReport(crosstab, u"rowvane.syntax");
}

RVHandle makeCrosstab(RVHandle report, RVHandle* made, CrosstabColumns columns) {
    return withControl(report, [=](RVInstance& instance) {
        // If some rows are missing, the crosstab would lack their columns.
        if (!hasAllRows(instance)) return makeControl(instance, {}, made);
        std::unique_ptr<RVInstance> described;
        if (instance.style != RVPresentationStyle::Crosstab) {
            described = crosstabFromReport(instance, columns);
            if (!described) return makeControl(instance, {}, made);
        }
        RVInstance& crosstab = described ? *described : instance;
        const bool hasRows = crosstab.table->rowCount() > 0;
        return makeControl(instance, hasRows ? definitionOf(crosstab, columns) : u"", made);
    });
}

RVHandle makeChanged(RVHandle crosstab, const RVCrosstabModel* model, RVHandle* made,
                     CrosstabColumns columns) {
    return withControl(crosstab, [=](RVInstance& instance) {
        std::unique_ptr<RVInstance> changed;
        if (model)
            changed = changedCrosstab(instance, listsOf(model->columns, model->rows, model->values), columns);
        return makeControl(instance, changed ? definitionOf(*changed, columns) : u"", made);
    });
}

// The array of names and their strings in one object.
struct NameList : RVCrosstabNames {
    explicit NameList(std::vector<std::u16string> all) : texts(std::move(all)) {
        for (const std::u16string& text : texts) pointers.push_back(text.c_str());
        count = static_cast<int32_t>(pointers.size());
        names = pointers.data();
    }
    const std::vector<std::u16string> texts;
    std::vector<const char16_t*> pointers;
};

std::vector<std::u16string> columnNames(const RVTableBlock& table) {
    std::vector<std::u16string> names;
    for (int column : retrievedColumns(table)) names.push_back(table.column(column).name);
    return names;
}

}  // namespace

RVHandle rvCrosstabDef(RVHandle report, RVHandle* made) {
    return makeCrosstab(report, made, CrosstabColumns::Stay);
}

RVHandle rvCrosstabDefDynamic(RVHandle report, RVHandle* made) {
    return makeCrosstab(report, made, CrosstabColumns::FollowRows);
}

int32_t rvCrosstabBuildModel(RVHandle crosstab, const char16_t* columns, const char16_t* rows,
                             const char16_t* values, RVCrosstabModel* model) {
    return withControl(crosstab, [=](RVInstance& instance) -> int32_t {
        const auto difference = compareLists(instance, listsOf(columns, rows, values));
        if (!difference || !model) return 0;
        *model = {columns,
                  rows,
                  values,
                  difference->columns,
                  difference->rows,
                  difference->values,
                  difference->columnsChanged,
                  difference->rowsChanged,
                  difference->valuesChanged};
        return 1;
    });
}

RVHandle rvCrosstabModifyStatic(RVHandle crosstab, const RVCrosstabModel* model, RVHandle* made) {
    return makeChanged(crosstab, model, made, CrosstabColumns::Stay);
}

RVHandle rvCrosstabModifyDynamic(RVHandle crosstab, const RVCrosstabModel* model, RVHandle* made) {
    return makeChanged(crosstab, model, made, CrosstabColumns::FollowRows);
}

int32_t rvCrosstabDLG(RVHandle crosstab) {
    return withControl(crosstab,
                       [](RVInstance& instance) -> int32_t { return rowvane::runCrosstabDialog(instance); });
}

int32_t rvCrosstabNameLists(RVHandle crosstab, RVCrosstabNames** source, RVCrosstabNames** columns,
                            RVCrosstabNames** rows, RVCrosstabNames** values) {
    return withControl(crosstab, [=](RVInstance& instance) -> int32_t {
        RVCrosstabRV* root = crosstabRoot(instance);
        const RVCrosstabGob* described = findCrosstab(instance);
        const RVInstance* from = root && described ? sourceColumns(*root) : nullptr;
        if (!from || !source || !columns || !rows || !values) return RV_CROSSTAB_NO_SOURCE;
        const CrosstabLists lists = rowvane::listsOf(*described);
        if (!compareLists(instance, lists)) return RV_CROSSTAB_OTHER_SOURCE;
        *source = new NameList(columnNames(*from->table));
        *columns = new NameList(splitList(lists.columns));
        *rows = new NameList(splitList(lists.rows));
        *values = new NameList(splitList(lists.values));
        return RV_DONE;
    });
}

void rvDeleteCrosstabSourceList(RVHandle, RVCrosstabNames* names) {
    delete static_cast<NameList*>(names);
}

int32_t rvCrosstabSortCmp(RVHandle crosstab, const char16_t* expression, int32_t first, int32_t second) {
    return withControl(crosstab, [=](RVInstance& instance) -> int32_t {
        const RVCrosstabRV* root = crosstabRoot(instance);
        const int32_t rows = root && root->source ? root->source->table->rowCount() : 0;
        if (first < 1 || first > rows || second < 1 || second > rows) return 0;
        return compareSourceRows(*root->source, textOf(expression), first - 1, second - 1);
    });
}
