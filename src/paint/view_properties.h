#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Returns the properties for the visible rows and columns of a running report.
const AttributeTable& viewProperties();

}  // namespace rowvane
