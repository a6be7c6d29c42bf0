#pragma once

#include <vector>

#include "core/rows/table_source.h"

namespace rowvane {

class RVInstance;

// The values of the arguments that a definition declares, in the same order.
struct RetrieveArguments {
    using Value = RVArgumentValue::Value;
    using Argument = RVArgumentValue;

    std::vector<Argument> arguments;
};

// Returns whether the arguments fit those that the definition declares. Additional ones are ignored. Shows a
// message if they don't fit.
bool rvRetrieveArgsValidate(RVInstance&, const RetrieveArguments&);

}  // namespace rowvane
