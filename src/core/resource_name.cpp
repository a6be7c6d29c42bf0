#include "core/resource_name.h"

#include "core/instance.h"
#include "platform/host_vm.h"

namespace rowvane {

std::u16string resolveResourceName(const RVInstance& instance, std::u16string_view name) {
    auto own = instance.host ? instance.host->resolveResourceName(name) : std::nullopt;
    return own ? std::move(*own) : std::u16string(name);
}

}  // namespace rowvane
