#pragma once

#include "core/definition/report_properties.h"

namespace rowvane {

// What a report answers as XHTML.
const AttributeTable& xhtmlProperties();

}  // namespace rowvane
