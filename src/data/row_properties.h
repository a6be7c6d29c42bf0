#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Returns the properties of a running report that describe its rows and its query mode.
const AttributeTable& rowProperties();

}  // namespace rowvane
