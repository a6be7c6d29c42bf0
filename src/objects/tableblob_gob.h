#pragma once

#include "objects/document_gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// A document in a blob column. Its own application shows and edits it.
class RVTableBlobGob : public RVDocumentGob {
 public:
    RVTableBlobGob() : RVDocumentGob(RVGobKind::TableBlob) {}

    std::u16string_view keyword() const override { return u"tableblob"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    int tableColumn() const override { return column; }
    std::vector<std::u16string_view> neededAttributes() const override {
        return {u"x", u"y", u"width", u"height", u"id", u"table", u"keyclause", u"clientname"};
    }
    bool complete(RVSyntaxContext&) override;
    std::optional<LargeValueSource> largeValueSource() const override {
        return LargeValueSource{column, table, keyClause};
    }

    const RVAttribute* documentName() const override { return &clientName; }

    std::int32_t column = 0;  // the blob column, from 1
    std::u16string table, keyClause;
    RVAttribute templateFile, oleClass, clientName;
};

}  // namespace rowvane
