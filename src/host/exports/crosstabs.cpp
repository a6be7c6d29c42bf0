#include "core/compile.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "crosstab/crosstab_from_report.h"
#include "crosstab/crosstab_requests.h"
#include "host/api_frame.h"

// Crosstabs made of other reports.

using namespace rowvane;

namespace {

RVHandle makeControl(const RVInstance& from, std::u16string_view definition, RVHandle* made) {
    constexpr std::uint32_t hidden = 0x80000000;  // a window of its own that isn't shown
    if (made) *made = nullptr;
    std::u16string error;
    auto instance = rowvane::rvCompile(definition, &error, from.host);
    if (!instance) return nullptr;
    instance->table->transaction.bound = from.table->transaction.bound;
    instance->selectedMouse = instance->gridColumnMove = false;
    const RVHandle control = handleOf(*instance);
    const RVHandle window =
        rvCreateWindow(nullptr, nullptr, hidden, 0, 0, 0, 0, nullptr, 0, nullptr, control);
    if (!window) return nullptr;
    (void)instance.release();  // the window's now
    if (made) *made = control;
    return window;
}

RVHandle makeCrosstab(RVHandle report, RVHandle* made, CrosstabColumns columns) {
    return withControl(report, [=](RVInstance& instance) {
        std::unique_ptr<RVInstance> described;
        if (instance.style != RVPresentationStyle::Crosstab) {
            described = crosstabFromReport(instance, columns);
            if (!described) return makeControl(instance, {}, made);
        }
        RVInstance& crosstab = described ? *described : instance;
        std::u16string definition = staticDefinition(crosstab);
        if (!definition.empty() && columns == CrosstabColumns::FollowRows)
            definition = describeReport(crosstab, u"rowvane.syntax");
        return makeControl(instance, definition, made);
    });
}

}  // namespace

RVHandle rvCrosstabDef(RVHandle report, RVHandle* made) {
    return makeCrosstab(report, made, CrosstabColumns::Stay);
}

RVHandle rvCrosstabDefDynamic(RVHandle report, RVHandle* made) {
    return makeCrosstab(report, made, CrosstabColumns::FollowRows);
}
