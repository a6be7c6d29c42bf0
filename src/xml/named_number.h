#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// For attributes whose numbers have names with an exclamation mark, such as "XMLSchema!". Describe returns
// the name, or "?" if the number has none. Modify accepts both. Statements contain the number. The attribute
// lists the names in `choices`.
extern const AttributeHooks namedNumberHooks;

}  // namespace rowvane
