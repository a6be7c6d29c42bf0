#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// A number that people know by names with an exclamation mark, "XMLSchema!": Describe answers the name, "?"
// for a number without one; a Modify takes either. The choices of the row list the names. Statements hold the
// number.
extern const AttributeHooks namedNumberHooks;

}  // namespace rowvane
