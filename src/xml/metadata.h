#pragma once

#include <string>

#include "xml/export_rows.h"

// Schemas and document types for exported documents.

namespace rowvane {

enum class Beside : bool { No, Yes };  // whether the schema is in a separate file

// Writes an XML Schema as the next element.
void writeSchema(RVInstance&, const XmlExport&, Beside, XmlWriter&);
std::u16string schemaDocument(RVInstance&, const XmlExport&);

// Returns the declarations of a document type: without the surrounding markup, and as a file.
std::u16string typeDeclarations(RVInstance&, const XmlExport&);
std::u16string typeDocument(RVInstance&, const XmlExport&);

}  // namespace rowvane
