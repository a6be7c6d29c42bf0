#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/settings_object.h"

// What a report's rows look like as XML, PDF and XHTML, and how XML is read: the statements export.xml,
// import.xml, export.pdf and export.xhtml.

namespace rowvane {

// A document that is filled with rows.
struct CRV_ExportDataXMLTemplate {
    std::u16string name, comment, xml, encoding, publicId, systemId, internalSubset, options;
};

struct CRV_ExportDataXHTMLTemplate {
    std::u16string name, comment, xhtml;
};

class RVXMLExport : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"export.xml"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute useTemplate;                    // the name of one
    RVAttribute headGroups, includeWhitespace;  // without them 1 and 0
    std::int32_t metaDataType = 0;              // none, schema, DTD
    std::int32_t saveMetaData = 0;              // in the document, or in a file of its own
    std::vector<CRV_ExportDataXMLTemplate> templates;
};

// Reads documents by the templates of the XML export.
class RVXMLImport : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"import.xml"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute useTemplate;
    bool trace = false;
    std::u16string traceFile;
};

class RVPDFExport : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"export.pdf"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    std::int32_t method = 0;  // from the printed pages, or through XSL-FO
    RVAttribute distillCustomPostScript, xslFopPrint;
};

class RVXHTMLExport : public RVSettings {
 public:
    std::u16string_view keyword() const override { return u"export.xhtml"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }

    RVAttribute useTemplate;
    std::vector<CRV_ExportDataXHTMLTemplate> templates;
};

// New settings of the kind that a prefix names; null when it names none.
std::unique_ptr<RVSettings> makeExportSettings(std::u16string_view keyword);

}  // namespace rowvane
