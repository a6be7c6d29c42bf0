#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// A report as a part of a web page, and as a whole one.
const AttributeTable& pageProperties();

}  // namespace rowvane
