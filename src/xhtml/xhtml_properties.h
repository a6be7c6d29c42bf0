#pragma once

#include "core/report_properties.h"

namespace rowvane {

// What a report answers as XHTML.
const AttributeTable& xhtmlProperties();

}  // namespace rowvane
