#pragma once

#include <string>

#include "xml/export_rows.h"

// What a template says about its documents, for programs that check them.

namespace rowvane {

enum class Beside : bool { No, Yes };  // in a file of its own

// Writes an XML Schema as the next element.
void writeSchema(RVInstance&, const XmlExport&, Beside, XmlWriter&);
std::u16string schemaDocument(RVInstance&, const XmlExport&);

// The declarations of a document type, without anything around them; and as a file.
std::u16string typeDeclarations(RVInstance&, const XmlExport&);
std::u16string typeDocument(RVInstance&, const XmlExport&);

}  // namespace rowvane
