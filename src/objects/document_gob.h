#pragma once

#include "core/gob.h"
#include "core/owned.h"

namespace rowvane {

class ShownDocuments;  // documents/shown_documents.h

// The base class of objects that show embedded documents. The host program draws them, and the user can edit
// them there.
class RVDocumentGob : public RVGob {
 public:
    using RVGob::RVGob;

    // Returns the name that the host program shows for the document, or null.
    virtual const RVAttribute* documentName() const { return nullptr; }

    Owned<ShownDocuments> shown;  // the open documents; created with the first one
};

inline bool showsDocuments(const RVGob& gob) {
    return gob.kind() == RVGobKind::TableBlob || gob.kind() == RVGobKind::InkPicture ||
           gob.kind() == RVGobKind::Ole;
}

}  // namespace rowvane
