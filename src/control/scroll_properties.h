#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Where a window has scrolled to, and which cells are selected in it.
const AttributeTable& scrollProperties();

}  // namespace rowvane
