#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

class RVInstance;

// The settings of a whole report, kept in RVInstance: read from the statement "rowvane(…)", described and
// changed as "rowvane.units", written back in this order.
const AttributeTable& reportAttributes();

// Labels and reports with others inside exist only as pages: a window shows their preview.
bool existsOnlyAsPages(const RVInstance&);

}  // namespace rowvane
