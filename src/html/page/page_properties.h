#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Returns the properties that contain the report as a web page, as a table, and as XSL-FO.
const AttributeTable& pageProperties();

}  // namespace rowvane
