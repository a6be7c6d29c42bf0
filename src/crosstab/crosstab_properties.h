#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Returns the properties that only crosstabs have, such as their lists. The holder is the instance.
const AttributeTable& crosstabProperties();

}  // namespace rowvane
