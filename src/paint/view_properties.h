#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// Which rows and columns a running report shows at the moment.
const AttributeTable& viewProperties();

}  // namespace rowvane
