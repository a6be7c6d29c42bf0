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

// How the rows of a report become XML: what its settings (export.xml) say, and the template that they choose.
struct XmlExport {
    std::u16string rootName;  // of a document without a template
    XmlDocument pattern;      // the template, or one with all columns
    std::u16string encoding;  // as the document declares it; may be empty
    std::u16string publicId, systemId, internalSubset;
    MetaData metaData = MetaData::None;
    bool metaDataBeside = false;  // in a file of its own, not in the document
    bool headGroups = true;       // each outermost group has the elements around its rows again
    bool repeatsHead = false;     // there are groups, too
    bool holdsReports = false;    // whose elements no schema or document type describes
    bool indents = false;
    // From the options of the template, for schemas.
    std::u16string tableName = u"table", prefix, uri;

    // The name of an element with the prefix of the schema, where there is one.
    std::u16string qualified(std::u16string_view name) const;
    std::u16string schemaNamespace() const;  // the attribute that declares the prefix
};

// An error when the template can't be read. Name and encoding are for documents without a template.
Result<XmlExport> xmlExportOf(RVInstance&, std::u16string_view rootName = {},
                              std::u16string_view encoding = u"UTF-16LE");

// The template that a list of settings names; null without one.
IRV_DataTemplate* chosenTemplate(RVInstance&, IRV_DataTemplateList&, std::u16string* name = nullptr);

// An element with this attribute is written for each group or row, with the elements that follow it.
inline constexpr std::u16string_view bandAttribute = u"__qfband";
bool isBand(const XmlNode& element);

// The rows as a document. `metaDataFile` is the name under which it refers to its schema or document type.
Result<std::u16string> rowsAsXml(RVInstance&, const XmlExport&, std::u16string_view metaDataFile = {});

// Beside a document of this name; empty when its settings ask for no such file.
std::u16string metaDataFileName(const XmlExport&, std::u16string_view documentName);

// Saves the rows, and beside them the schema or document type where the settings ask for it. The template's
// encoding comes first; without one, all but the forms of Unicode give UTF-16.
Status saveXml(RVInstance&, const std::u16string& fileName, TextEncoding);

}  // namespace rowvane
