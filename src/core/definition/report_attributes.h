#pragma once

#include "core/attributes/attribute_table.h"

namespace rowvane {

class RVInstance;

// Returns the attributes of the whole report, which are stored in RVInstance. They are read from the
// statement "rowvane(…)", written in this order, and have names such as "rowvane.units".
const AttributeTable& reportAttributes();

// Returns true for labels and for reports that contain other reports. A window shows them in the preview,
// because they only exist as pages.
bool existsOnlyAsPages(const RVInstance&);

}  // namespace rowvane
