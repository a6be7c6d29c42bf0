#include "saveas/import_xml.h"

#include <cstdio>
#include <cstdlib>

#include "core/attributes/settings_of.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/transaction.h"
#include "platform/files.h"
#include "platform/text/text.h"
#include "xml/export_rows.h"
#include "xml/export_settings.h"

namespace rowvane {

// The import succeeds even if its log can't be written.
ImportTrace::~ImportTrace() {
    if (fileName_.empty()) return;
    Result<OutputFile> file = OutputFile::create(toUtf8(fileName_));
    if (file && file->writeText(text_, TextEncoding::Utf8)) (void)file->close();
}

static bool usesRegionalFormats() {
    const char* wanted = std::getenv("QF_XML_IMPORT_REGIONAL");
    int number = 0;
    return wanted && std::sscanf(wanted, "%d", &number) == 1 && number == 1;
}

XmlRows::XmlRows() : isInvariant_(!usesRegionalFormats()) {}

std::unique_ptr<RVImportData> readXmlRows(RVInstance& instance, const XmlReading& readDocument,
                                          int& failure) {
    ImportTrace trace;
    const auto fail = [&](const std::u16string& reason) {
        trace.line(reason);
        showMessage(instance, reason);
        return nullptr;
    };
    failure = RV_IMPORT_ERR_XML_TEMPLATE;
    std::unique_ptr<XmlRowReader> reader = readPlainXmlRows();
    std::u16string name;
    IRV_ImportDataXMLTemplate* chosen = nullptr;
    if (auto* import = settingsOf<RVXMLImport>(instance)) {
        if (import->trace) trace.open(import->traceFile);
        chosen = static_cast<IRV_ImportDataXMLTemplate*>(chosenTemplate(instance, import->list(), &name));
    }
    if (!name.empty()) {
        if (!chosen || !chosen->GetXML()) return fail(u"There is no XML template \"" + name + u"\".");
        const Result<XmlDocument> pattern = parseXml(chosen->GetXML()->GetText());
        if (!pattern) return fail(u"The XML template can't be read. " + pattern.error().text);
        trace.line(u"The template is \"" + name + u"\".");
        reader = readXmlRowsByTemplate(*instance.table, pattern->root, trace);
        if (!reader) return fail(u"The XML template \"" + name + u"\" names no column of the report.");
    }
    failure = RV_IMPORT_ERR_XML;
    Status status = readDocument(*reader);
    while (status && reader->needsSecondPass()) status = readDocument(*reader);
    if (!status) return fail(u"The XML document can't be read. " + status.error().text);
    trace.line(u"Rows in the document: " + fromUtf8(std::to_string(reader->rowCount())));
    return reader->take();
}

}  // namespace rowvane
