#include "core/definition/resource_name.h"

#include "core/instance.h"
#include "core/program_call.h"
#include "platform/host_vm.h"

namespace rowvane {

std::u16string resolveResourceName(const RVInstance& instance, std::u16string_view name) {
    if (name.empty()) return {};
    if (!instance.host) return std::u16string(name);
    const ProgramCall call(instance);
    auto own = instance.host->resolveResourceName(name);
    call.comeBack();
    return own ? std::move(*own) : std::u16string(name);
}

}  // namespace rowvane
