#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// The rows of a report as XML, and what can be said of such documents.
const AttributeTable& xmlProperties();

}  // namespace rowvane
