#include "core/definition/compile_finish.h"

#include <algorithm>

#include "core/expression.h"
#include "core/instance.h"
#include "platform/host_vm.h"

namespace rowvane {

void completeInstance(RVInstance& instance, const HostVm* host) {
    if (host) {
        if (host->isSilent() && !instance.noUserPrompt) instance.noUserPrompt = instance.silencedByRun = true;
        if (instance.messageTitle.empty()) instance.messageTitle = host->vmHostGetText();
        instance.hostContext = host->context();
    }
    instance.root = makeRoot(instance);
}

}  // namespace rowvane
