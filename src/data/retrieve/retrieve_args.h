#pragma once

#include <vector>

#include "core/rows/table_source.h"

namespace rowvane {

class RVInstance;

// The values for the arguments that a definition declares, in their order.
struct RetrieveArguments {
    using Value = RVArgumentValue::Value;
    using Argument = RVArgumentValue;

    std::vector<Argument> arguments;
};

// Whether the arguments fit those that the definition declares; more than these are ignored. Tells the user
// what is wrong.
bool rvRetrieveArgsValidate(RVInstance&, const RetrieveArguments&);

}  // namespace rowvane
