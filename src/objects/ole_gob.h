#pragma once

#include "core/rows/row_set.h"
#include "objects/document_gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// A document that belongs to the definition. It may get the rows of the report, as a chart or a sheet would
// show them.
class RVOleGob : public RVDocumentGob {
 public:
    RVOleGob() : RVDocumentGob(RVGobKind::Ole) {}

    std::u16string_view keyword() const override { return u"ole"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute groupBy, target;  // lists: what makes a line, and the values in it
    std::u16string clientName;
    std::int32_t range = 0;  // of the rows, as rowsOfRange() has it
    std::int32_t activation = 1, displayType = 1, contentsAllowed = 2, linkUpdateOptions = 0;
    std::int32_t binaryIndex = 0;  // of the content in a stored definition, from 1
    std::int32_t type = 0;
    bool isDragTarget = false;

    RVBlobValue content;  // comes with a stored definition or from the program
};

}  // namespace rowvane
