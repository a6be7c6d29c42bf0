#pragma once

#include "objects/document_gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

// An ink drawing on top of a picture. It is stored in a blob column.
class RVInkPicGob : public RVDocumentGob {
 public:
    RVInkPicGob() : RVDocumentGob(RVGobKind::InkPicture) {}

    std::u16string_view keyword() const override { return u"inkpic"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    int tableColumn() const override { return column; }
    std::vector<std::u16string_view> neededAttributes() const override {
        return {u"x", u"y", u"width", u"height", u"id", u"table", u"keyclause", u"backimage"};
    }
    bool complete(RVSyntaxContext&) override;
    std::optional<LargeValueSource> largeValueSource() const override {
        return LargeValueSource{column, table, keyClause, &backImage};
    }

    std::int32_t column = 0;  // the blob column, from 1
    std::u16string table, keyClause;
    RVAttribute backImage;

    bool autoErase = false, dynamicRendering = true, highContrastInk = true, inkEnabled = true,
         enabled = true;
    std::int32_t backColor = 0, collectionMode = 0, editMode = 0, eraserWidth = 212, eraserMode = 0;
    std::int32_t marginX = 0, marginY = 0, pictureSizeMode = 0;

    bool antialiased = false, ignorePressure = false;
    std::int32_t inkColor = 0, inkHeight = 0, inkWidth = 0, penTip = 0, transparency = 0;
};

}  // namespace rowvane
