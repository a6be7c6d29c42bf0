#pragma once

#include "platform/result.h"
#include "xml/export_rows.h"

namespace rowvane {

// Writes the attributes and the content of the root element, which is already open.
Status writeRowsInTemplate(RVInstance&, const XmlExport&, XmlWriter&);

}  // namespace rowvane
