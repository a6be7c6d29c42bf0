#include "core/compile.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "crosstab/crosstab_requests.h"
#include "host/api_frame.h"

// Crosstabs made of others.

using namespace rowvane;

namespace {

RVHandle makeControl(const RVInstance& from, std::u16string_view definition, RVHandle* made) {
    constexpr std::uint32_t hidden = 0x80000000;  // a window of its own that isn't shown
    if (made) *made = nullptr;
    std::u16string error;
    auto instance = rowvane::rvCompile(definition, &error, from.host);
    if (!instance) return nullptr;
    instance->table->transaction.bound = from.table->transaction.bound;
    const RVHandle control = handleOf(*instance);
    const RVHandle window =
        rvCreateWindow(nullptr, nullptr, hidden, 0, 0, 0, 0, nullptr, 0, nullptr, control);
    if (!window) return nullptr;
    (void)instance.release();  // the window's now
    if (made) *made = control;
    return window;
}

}  // namespace

RVHandle rvCrosstabDef(RVHandle crosstab, RVHandle* made) {
    return withControl(crosstab, [=](RVInstance& instance) {
        return makeControl(instance, staticDefinition(instance), made);
    });
}

RVHandle rvCrosstabDefDynamic(RVHandle crosstab, RVHandle* made) {
    return withControl(crosstab, [=](RVInstance& instance) {
        const bool hasRows = !staticDefinition(instance).empty();
        return makeControl(instance, hasRows ? describeReport(instance, u"rowvane.syntax") : u"", made);
    });
}
