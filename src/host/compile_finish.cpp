#include "core/compile_finish.h"

#include "core/instance.h"
#include "core/syntax_read.h"
#include "core/table_block.h"

namespace rowvane {

bool finishDefinition(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    for (std::size_t i = 0; i < instance.groups.size(); ++i) {
        RVGroup& group = *instance.groups[i];
        group.level = group.header->groupLevel = group.trailer->groupLevel = static_cast<int>(i);
    }
    retryPlaceholders(context);
    retrySort(instance, instance.table->source.sort);
    for (auto& group : instance.groups) retrySort(instance, group->sort);
    return true;
}

std::unique_ptr<RVRowvane> makeRoot(RVInstance& instance) {
    return std::make_unique<RVRowvane>(instance);
}

}  // namespace rowvane
