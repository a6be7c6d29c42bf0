#include "core/instance.h"
#include "core/table_block.h"
#include "data/retrieve.h"
#include "data/transaction.h"
#include "platform/message_format.h"
#include "platform/string_table.h"

namespace rowvane {

// There is no dialog for arguments yet: the message tells what is missing, and the retrieve fails.
std::optional<RVRetrieveArgs> rvRetrieveArgsPrompt(RVInstance& instance) {
    const std::u16string& name = instance.table->source.arguments.front().name;
    showMessage(instance, rvMessageFormat(text_id::ArgumentValueMissing, {name}).value_or(u""));
    return std::nullopt;
}

}  // namespace rowvane
