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

// The place where a report stores a document: an item of a row, or the object itself.
struct DocumentCell {
    RVInstance& instance;
    RVDocumentGob& gob;
    RVRowRecord* row = nullptr;  // null for a document of the object

    // Returns null if the cell is empty or its content hasn't been loaded from the database.
    const RVBlobValue* content() const;
    // Returns the generation of the content, or 0 if the cell is empty. It can still have a background
    // picture.
    std::uint64_t contentGeneration() const;
    bool isLeft() const;
    // Loads the content from the database, and waits if necessary.
    Status fetch() const;
    // Replaces the content as a change of the user, which the next update saves.
    void change(BlobBytes) const;
    // Replaces the background picture of a drawing. This doesn't count as a change.
    void changeBackground(BlobBytes) const;
};
// Returns the document that an object shows in a row of the primary buffer, from 0; nothing if the row
// doesn't exist.
std::optional<DocumentCell> documentCell(RVInstance&, RVDocumentGob&, std::int32_t row);

// An open document. Its number identifies it for the host program, and is never reused.
struct ShownDocument {
    std::uint32_t number;
    RowIdentity row;                     // empty for the document of an object
    std::uint64_t content = 0;           // the generation of the loaded contents; 0 for a new document
    ProgramDocumentPointer program;      // null if no server accepts the contents
    std::u16string name;                 // the name that the server has received last
    Rect place;                          // the last position where it was drawn
    bool isBusy = false;                 // being loaded or drawn; ignore requests to repaint
    bool isActive = false;               // the user is editing it
    std::optional<RowLog::Moment> rows;  // the state of the report when its rows were sent last
};

// The open documents of one object.
class ShownDocuments {
 public:
    // Returns the document of a row, and creates the entry if necessary. The least recently used document is
    // closed if there are too many.
    ShownDocument& on(const RowIdentity&);
    ShownDocument* find(std::uint32_t number);
    // Causes the rows to be sent again when the documents are drawn.
    void sendRowsAgain();

 private:
    std::vector<std::unique_ptr<ShownDocument>> all_;  // the most recently used is last
};

// Returns the document of a cell, and loads it if necessary. Its `program` is null if no server accepts it or
// the cell is empty.
ShownDocument& openDocument(const DocumentCell&);

// Sends the settings of the object to its document, and the name if it has changed. Both apply to the
// evaluation row.
void configureDocument(const DocumentCell&, ProgramDocument&);
void nameDocument(const DocumentCell&, ShownDocument&);
std::u16string documentName(const DocumentCell&);

RVDocumentHandle handleOf(const RVInstance&, const ShownDocument&);
// Finds a document by its handle; returns nothing if it is closed.
struct FoundDocument {
    DocumentCell cell;
    ShownDocument& shown;
};
std::optional<FoundDocument> findDocument(RVDocumentHandle);

// Copies the changed contents of a document to its cell. Returns false if there are none.
bool takeContents(const FoundDocument&);

}  // namespace rowvane
