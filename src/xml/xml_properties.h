#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// The properties with which host programs read the rows as XML, and their schema.
const AttributeTable& xmlProperties();

}  // namespace rowvane
