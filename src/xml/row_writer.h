#pragma once

#include "platform/result.h"
#include "xml/export_rows.h"

namespace rowvane {

// Writes the attributes of the root element, which is open, and all that stands in it.
Status writeRowsInTemplate(RVInstance&, const XmlExport&, XmlWriter&);

}  // namespace rowvane
