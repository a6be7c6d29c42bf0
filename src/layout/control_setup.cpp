#include "layout/control_setup.h"

#include <utility>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "layout/report_root.h"
#include "platform/host_vm.h"

namespace rowvane {

namespace {

void silence(RVInstance& instance) {
    if (instance.noUserPrompt) return;
    instance.noUserPrompt = instance.silencedByRun = true;
}

}  // namespace

void setUpControl(RVInstance& instance) {
    // The host program may have used the control before it created the window.
    if (std::exchange(instance.silencedByRun, false)) instance.noUserPrompt = false;
    if (instance.host && instance.host->isSilent()) silence(instance);
    const bool isFirst = !std::exchange(instance.running, true);
    instance.syntaxModified = false;
    instance.owner.eventWords[0] = instance.owner.eventWords[1] = ~std::uint32_t{0};
    arrangeGrid(instance, RVGridColumnOrder::Objects::AttachAnew);
    RVTableBlock& table = *instance.table;
    if (isFirst) table.keepDefinitionRows();
    // If the control was already used without a window, keep the order of its rows, unless they are still
    // those of the definition.
    if (isFirst || (table.ownRows().areOfDefinition && &table.data() == &table.ownRows()))
        arrangeRows(instance);
}

void setUpDataStore(RVInstance& instance) {
    setUpControl(instance);
    silence(instance);
}

RVInstance* instanceOfWindow(WindowHandle window) {
    auto id = reinterpret_cast<std::uintptr_t>(windowData(window));
    RVInstance* instance = id <= UINT32_MAX ? findInstance(static_cast<std::uint32_t>(id)) : nullptr;
    return instance && instance->window == window.value() ? instance : nullptr;
}

RVInstance* instanceAround(WindowHandle window) {
    for (; window; window = window == topLevelOf(window) ? WindowHandle() : parentOf(window))
        if (RVInstance* instance = instanceOfWindow(window)) return instance;
    return nullptr;
}

void linkWindow(RVInstance& instance, WindowHandle window) {
    instance.window = window.value();
    setWindowData(window, reinterpret_cast<void*>(static_cast<std::uintptr_t>(instance.id)));
}

}  // namespace rowvane
