#pragma once

#include <string>
#include <variant>
#include <vector>

#include "core/types.h"
#include "platform/cell_value.h"

namespace rowvane {

class RVInstance;

// The values for the arguments that a definition declares, in their order.
struct RVRetrieveArgs {
    using Value = std::variant<std::monostate, std::u16string, double, RVDecimal, RVDateTime>;
    struct Argument {
        RVColumnType type = RVColumnType::Char;
        bool list = false;
        std::vector<Value> values;  // one, unless it is a list
    };
    std::vector<Argument> arguments;
};

// Lent from the argument.
CellValue cellValue(const RVRetrieveArgs::Value&);

// Whether the arguments fit those that the definition declares; more than these are ignored. Tells the user
// what is wrong.
bool rvRetrieveArgsValidate(RVInstance&, const RVRetrieveArgs&);

}  // namespace rowvane
