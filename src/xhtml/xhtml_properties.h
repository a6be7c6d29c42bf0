#pragma once

#include "core/definition/report_properties.h"

namespace rowvane {

// Returns the properties that contain a report as XHTML.
const AttributeTable& xhtmlProperties();

}  // namespace rowvane
