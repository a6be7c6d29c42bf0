#pragma once

#include <memory>
#include <string>

#include "core/attributes/attribute_table.h"
#include "core/attributes/settings_object.h"
#include "xml/template_lists.h"

// The settings for XML, PDF and XHTML exports, and for XML imports: the statements export.xml, export.pdf,
// export.xhtml and import.xml.

namespace rowvane {

// Export settings are also stored in lists that host programs can hold and modify. The attribute remains in
// the statement; the lists contain its value and the text of its expression.
class RVExportSettings : public RVSettings {
 public:
    // Returns the settings as host programs see them. The caller doesn't own a reference to them.
    virtual IRV_DataTemplateList& list() = 0;

 protected:
    explicit RVExportSettings(const RVInstance&);

    ListsPtr<ExportLists> lists_;
};

class RVXMLExport : public RVExportSettings {
 public:
    explicit RVXMLExport(const RVInstance&);
    std::u16string_view keyword() const override { return u"export.xml"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    void changed() override;
    CRV_ExportDataXMLTemplateList& list() override { return lists_->xml; }

    RVAttribute useTemplate;                    // the name of a template
    RVAttribute headGroups, includeWhitespace;  // the defaults are 1 and 0
};

// Reads documents with the templates of the XML export.
class RVXMLImport : public RVExportSettings {
 public:
    explicit RVXMLImport(const RVInstance&);
    std::u16string_view keyword() const override { return u"import.xml"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    void changed() override;
    CRV_ImportDataXMLTemplateList& list() override { return own_->xml; }

    RVAttribute useTemplate;
    bool trace = false;
    std::u16string traceFile;

 private:
    ListsPtr<ImportLists> own_;
};

class RVPDFExport : public RVExportSettings {
 public:
    explicit RVPDFExport(const RVInstance&);
    std::u16string_view keyword() const override { return u"export.pdf"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    void changed() override;
    CRV_ExportDataPDF& list() override { return lists_->pdf; }

    RVAttribute distillCustomPostScript, xslFopPrint;
};

class RVXHTMLExport : public RVExportSettings {
 public:
    explicit RVXHTMLExport(const RVInstance&);
    std::u16string_view keyword() const override { return u"export.xhtml"; }
    const AttributeTable& attributes() const override;
    void* self() override { return this; }
    void changed() override;
    CRV_ExportDataXHTMLTemplateList& list() override { return lists_->xhtml; }

    RVAttribute useTemplate;
};

}  // namespace rowvane
