#include "core/compile_finish.h"

#include "core/instance.h"

namespace rowvane {

bool finishDefinition(RVSyntaxContext& context) {
    retryPlaceholders(context);
    return true;
}

std::unique_ptr<RVRowvane> makeRoot(RVInstance& instance) {
    return std::make_unique<RVRowvane>(instance);
}

}  // namespace rowvane
