/*
 * Compares the given arguments with the declared ones by position, and shows a message at the
 * first one that doesn't fit.
 */
#include "data/retrieve/retrieve_args.h"

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/transaction.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"

namespace rowvane {

bool rvRetrieveArgsValidate(RVInstance& instance, const RetrieveArguments& given) {
    const std::vector<RVArgument>& declared = instance.table->source.arguments;
    auto refuse = [&](int message, std::size_t first, std::size_t second) {
        showMessage(instance, rvMessageFormat(message, {first, second}).value_or(u""));
        return false;
    };
    // Checked first, because the loop uses the declared positions as indexes into the given
    // arguments.
    if (given.arguments.size() < declared.size())
        return refuse(text_id::ArgumentCountDiffers, declared.size(), given.arguments.size());
    for (std::size_t i = 0; i < declared.size(); ++i) {
        const RetrieveArguments::Argument& argument = given.arguments[i];
        // A decimal fits a declared number, but a number doesn't fit a declared decimal.
        bool fits = argument.type == declared[i].type ||
                    (declared[i].type == RVColumnType::Number && argument.type == RVColumnType::Decimal);
        // A list can be empty, but a single argument needs exactly one value.
        if (!fits || argument.list != declared[i].list || (!argument.list && argument.values.size() != 1))
            return refuse(text_id::ArgumentTypeDiffers, i + 1, 0);
    }
    return true;
}

}  // namespace rowvane
