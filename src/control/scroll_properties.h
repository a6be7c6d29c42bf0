#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Returns the properties for scroll positions and selected cells.
const AttributeTable& scrollProperties();

}  // namespace rowvane
