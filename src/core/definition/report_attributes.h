#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

// The settings of a whole report, kept in RVInstance: read from the statement "rowvane(…)", described and
// changed as "rowvane.units", written back in this order.
const AttributeTable& reportAttributes();

}  // namespace rowvane
