#include "core/definition/compile_finish.h"

#include <algorithm>

#include "core/expression.h"
#include "core/instance.h"
#include "platform/host_vm.h"

namespace rowvane {

void retryPlaceholders(RVSyntaxContext& context) {
    auto compiles = [&](const RVAttribute& attribute) {
        RootKind kind = attribute->kind;
        RVAttribute compiled =
            rvExprCompile(context.instance, attribute->source, kind, splitInDefinition(kind));
        if (!compiled) return false;
        compiled->axis = attribute->axis;
        if (!compiled->isLiteral()) context.instance.hasExpressionAttributes = true;
        // In place: everybody who holds the attribute sees the compiled one.
        *attribute = std::move(*compiled);
        return true;
    };
    // To and fro: a long chain of fields that each use the next one takes two passes, not one for each.
    while (std::erase_if(context.placeholders, compiles) > 0) std::ranges::reverse(context.placeholders);
}

void completeInstance(RVInstance& instance, const HostVm* host) {
    if (host) {
        if (host->isSilent() && !instance.noUserPrompt) instance.noUserPrompt = instance.silencedByRun = true;
        if (instance.messageTitle.empty()) instance.messageTitle = host->vmHostGetText();
        instance.hostContext = host->context();
    }
    instance.root = makeRoot(instance);
}

}  // namespace rowvane
