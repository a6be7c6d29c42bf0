#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// What a running report tells of its rows, and the criteria by which they are looked for.
const AttributeTable& rowProperties();

}  // namespace rowvane
