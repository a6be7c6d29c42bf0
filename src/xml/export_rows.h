#pragma once

#include <string>

#include "platform/files.h"
#include "platform/result.h"
#include "xml/markup.h"

struct IRV_DataTemplateList;
struct IRV_DataTemplate;

namespace rowvane {

class RVInstance;

enum class MetaData : std::uint8_t { None, Schema, DocumentType };

// The settings for exporting rows as XML: those of the statement export.xml, with the selected template.
struct XmlExport {
    std::u16string rootName;  // root element of a document without a template
    XmlDocument pattern;      // the selected template, or a generated one with all columns
    std::u16string encoding;  // as declared in the document; can be empty
    std::u16string publicId, systemId, internalSubset;
    MetaData metaData = MetaData::None;
    bool metaDataBeside = false;  // in a separate file
    bool headGroups = true;       // repeat the elements around the rows for each outermost group
    bool repeatsHead = false;     // `headGroups` is set, and there are groups
    bool holdsReports = false;    // nested reports, whose elements a schema or document type can't describe
    bool indents = false;
    // Options of the template, for schemas.
    std::u16string tableName = u"table", prefix, uri;

    // Adds the prefix of the schema to the name of an element, if there is one.
    std::u16string qualified(std::u16string_view name) const;
    std::u16string schemaNamespace() const;  // returns the attribute that declares the prefix
};

// Returns an error if the template can't be parsed. `rootName` and `encoding` apply to documents without a
// template.
Result<XmlExport> xmlExportOf(RVInstance&, std::u16string_view rootName = {},
                              std::u16string_view encoding = u"UTF-16LE");

// Returns the template that the settings select, or null.
IRV_DataTemplate* chosenTemplate(RVInstance&, IRV_DataTemplateList&, std::u16string* name = nullptr);

// An element with this attribute is written for each group or row, together with the elements that follow it.
inline constexpr std::u16string_view bandAttribute = u"__qfband";
bool isBand(const XmlNode& element);

// Returns the rows as an XML document. `metaDataFile` is the file name with which it refers to its schema or
// document type.
Result<std::u16string> rowsAsXml(RVInstance&, const XmlExport&, std::u16string_view metaDataFile = {});

// Returns the name of the schema or document type file for a document; empty if the settings don't require
// one.
std::u16string metaDataFileName(const XmlExport&, std::u16string_view documentName);

// Saves the rows, and the schema or document type if the settings require one. The encoding of the template
// takes precedence. Without one, all encodings other than Unicode are replaced by UTF-16.
Status saveXml(RVInstance&, const std::u16string& fileName, TextEncoding);

}  // namespace rowvane
