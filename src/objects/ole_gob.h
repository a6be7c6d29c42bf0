#pragma once

#include "core/rows/row_set.h"
#include "objects/document_gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// An embedded document that belongs to the definition and not to a row. It can receive the rows of the
// report, to show them as a chart or a sheet.
class RVOleGob : public RVDocumentGob {
 public:
    RVOleGob() : RVDocumentGob(RVGobKind::Ole) {}

    std::u16string_view keyword() const override { return u"ole"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute groupBy, target;  // lists: the expressions that group the rows, and the values of each group
    std::u16string clientName;
    std::int32_t range = 0;  // of the rows, see rowsOfRange()
    std::int32_t activation = 1, displayType = 1, contentsAllowed = 2, linkUpdateOptions = 0;
    std::int32_t binaryIndex = 0;  // of the content in a compiled definition, from 1
    std::int32_t type = 0;
    bool isDragTarget = false;

    RVBlobValue content;  // from a compiled definition or from the host program
};

}  // namespace rowvane
