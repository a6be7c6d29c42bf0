#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "core/rows/row_log.h"
#include "core/rows/row_set.h"
#include "documents/document_server.h"
#include "objects/document_gob.h"
#include "platform/draw/geometry.h"
#include "platform/result.h"

namespace rowvane {

// Where a report keeps a document: in the cell of a row, or in the object itself.
struct DocumentCell {
    RVInstance& instance;
    RVDocumentGob& gob;
    RVRowRecord* row = nullptr;  // null for the object's own

    // Null for an empty cell, and for one whose content is still in the database.
    const RVBlobValue* content() const;
    bool isLeft() const;
    // Brings it from there, and waits if need be.
    Status fetch() const;
    // Puts in other contents as a change of the user: the next update writes them.
    void change(std::vector<std::byte>) const;
    // Puts another picture under a drawing, which changes nothing in the database.
    void changeBackground(std::vector<std::byte>) const;
};
// What an object shows on a row of the primary buffer, from 0. None when there is no such row.
std::optional<DocumentCell> documentCell(RVInstance&, RVDocumentGob&, std::int32_t row);

// A document that a program has open. The number names it to the program, for ever.
struct ShownDocument {
    std::uint32_t number;
    RowIdentity row;                     // the object's own document has none
    std::uint64_t content = 0;           // the generation of the contents that it holds; 0 for a new document
    ProgramDocumentPointer program;      // null when no program takes them
    std::u16string name;                 // that the program knows
    Rect place;                          // where it was drawn last
    bool isBusy = false;                 // being loaded or drawn: how it looks is known already
    bool isActive = false;               // people edit it
    std::optional<RowLog::Moment> rows;  // that it got from the report last
};

// The documents of one object that are open.
class ShownDocuments {
 public:
    // Made when it is missing. The one that was used longest ago makes room.
    ShownDocument& on(const RowIdentity&);
    ShownDocument* find(std::uint32_t number);
    // They get the rows of the report again when they are drawn next.
    void sendRowsAgain();

 private:
    std::vector<std::unique_ptr<ShownDocument>> all_;  // the last one was used last
};

// The document of a cell, loaded if it wasn't. Its program is null when nobody takes it, or the cell is
// empty.
ShownDocument& openDocument(const DocumentCell&);

// Tells a document what its object wants of it, and its name when that has changed. For the evaluation row.
void configureDocument(const DocumentCell&, ProgramDocument&);
void nameDocument(const DocumentCell&, ShownDocument&);
std::u16string documentName(const DocumentCell&);

RVDocumentHandle handleOf(const RVInstance&, const ShownDocument&);
// Looks a handle up; none when the document is gone.
struct FoundDocument {
    DocumentCell cell;
    ShownDocument& shown;
};
std::optional<FoundDocument> findDocument(RVDocumentHandle);

// What a program changed in a document comes into its cell. False when there is nothing.
bool takeContents(const FoundDocument&);

}  // namespace rowvane
