#pragma once

#include "core/gob.h"
#include "core/owned.h"

namespace rowvane {

class ShownDocuments;  // documents/shown_documents.h

// The base of what shows documents: they belong to a program that can draw them and lets people edit them.
class RVDocumentGob : public RVGob {
 public:
    using RVGob::RVGob;

    // The name under which the program shows the document.
    virtual const RVAttribute* documentName() const { return nullptr; }

    Owned<ShownDocuments> shown;  // those that are open; made with the first
};

inline bool showsDocuments(const RVGob& gob) {
    return gob.kind() == RVGobKind::TableBlob || gob.kind() == RVGobKind::InkPicture ||
           gob.kind() == RVGobKind::Ole;
}

}  // namespace rowvane
