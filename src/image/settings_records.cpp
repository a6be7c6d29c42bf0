#include "core/definition/describe.h"
#include "image/definition_records.h"
#include "image/object_records.h"
#include "image/record_layout.h"
#include "xml/export_settings.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

using As = StoredAs;

// Returns null if the definition doesn't contain these settings.
RVSettings* givenSettings(const RVInstance& instance, std::u16string_view keyword) {
    for (const auto& settings : instance.settings)
        if (settings->keyword() == keyword && settings->isGiven()) return settings.get();
    return nullptr;
}

// Creates settings with the values of an empty statement.
template <typename Settings>
Settings& giveSettings(RVImageLoadContext& context, std::u16string_view keyword) {
    auto& settings = static_cast<Settings&>(*reportPart(context.syntax.instance, keyword));
    settings.read(context.syntax);
    return settings;
}

// --- Web pages

constexpr StoredField file[] = {{0, u"resourceBase"}, {4, u"publishPath"}};
constexpr StoredField xmlGen[] = {{8, u"inline"}};
constexpr StoredField cssGen[] = {{8, u"sessionSpecific"}};
constexpr StoredField xhtmlGen[] = {{0, u"browser"}};
constexpr StoredField htmlTable[] = {
    {0, u"generateCSS"},  {4, u"noWrap"},      {8, u"border"}, {12, u"cellSpacing"},
    {16, u"cellPadding"}, {20, u"styleSheet"}, {24, u"width"},
};
constexpr StoredField htmlGen[] = {
    {0, u"generateJavaScript"},    {4, u"clientEvents"},      {8, u"clientValidation"},
    {12, u"clientComputedFields"}, {16, u"clientFormatting"}, {20, u"clientScriptable"},
    {24, u"firstOnPage"},          {28, u"pageSize"},         {36, u"encodeSelfLinkArgs"},
    {40, u"objectName"},           {44, u"browser"},          {48, u"htmlVersion"},
    {52, u"resourceBase"},         {56, u"commonJSFile"},     {60, u"dateJSFile"},
    {64, u"numberJSFile"},         {68, u"stringJSFile"},     {72, u"userJSFile"},
    {76, u"netscapeLayers"},       {80, u"tabIndexBase"},     {84, u"pagingMethod", As::Short},
    {88, u"generateDDRVFrames"},
};
constexpr std::size_t selfLinkOffset = 32;

struct WebRecord {
    std::u16string_view keyword;
    std::size_t offset;  // offset of its block in the record of the instance
    RecordLayout layout;
};

std::span<const WebRecord> webRecords() {
    static const WebRecord all[] = {
        {u"htmltable", 832, RecordLayout(RVHTMLTable().attributes(), 28, {{0, htmlTable}})},
        {u"htmlgen", 844, RecordLayout(RVHTMLGen().attributes(), 104, {{0, htmlGen}})},
        {u"xhtmlgen", 848, RecordLayout(RVXHTMLGen().attributes(), 12, {{0, xhtmlGen}})},
        {u"cssgen", 852, RecordLayout(RVCSSGen().attributes(), 16, {{0, file}, {0, cssGen}})},
        {u"xmlgen", 856, RecordLayout(RVXMLGen().attributes(), 16, {{0, file}, {0, xmlGen}})},
        {u"xsltgen", 860, RecordLayout(RVXSLTGen().attributes(), 12, {{0, file}})},
        {u"jsgen", 864, RecordLayout(RVJSGen().attributes(), 12, {{0, file}})},
    };
    return all;
}

RVHtmlLink* selfLinkOf(RVSettings& settings) {
    const auto* link = settings.attributes().find(u"selfLink");
    return link ? static_cast<RVHtmlLink*>(link->holder(settings.self())) : nullptr;
}

// --- Exports and imports

constexpr std::size_t exportsOffset = 868, importsOffset = 872, traceFileOffset = 876;
constexpr std::size_t exportSize = 24, pdfSize = 20, xhtmlSize = 16, importSize = 8, nextOffset = 0,
                      previousOffset = 4, xmlTemplateOffset = 20, xhtmlTemplateOffset = 12;

constexpr StoredField xmlExport[] = {
    {4, u"useTemplate"},
    {8, u"headGroups"},
    {12, u"includewhitespace"},
    {16, u"metadatatype", As::Short},
    {18, u"savemetadata", As::Short},
};
constexpr StoredField pdfExport[] = {
    {8, u"method", As::Short}, {12, u"distill.customPostScript"}, {16, u"xslfop.print"}};
constexpr StoredField xhtmlExport[] = {{8, u"useTemplate"}};
constexpr StoredField xmlImport[] = {{4, u"useTemplate"}};

// The strings of a template, with their offsets after the links to its neighbors.
template <typename Template>
struct TemplateText {
    std::size_t offset;
    IRV_String* (Template::*get)();
    void (Template::*set)(IRV_String*);
};
#define TEXT(offset, name) \
    { offset, &Each::Get##name, &Each::Set##name }
std::span<const TemplateText<IRV_ExportDataXMLTemplate>> textsOf(const IRV_ExportDataXMLTemplate*) {
    using Each = IRV_ExportDataXMLTemplate;
    static constexpr TemplateText<Each> all[] = {
        TEXT(8, Name),
        TEXT(12, Comment),
        TEXT(16, XML),
        TEXT(20, Encoding),
        TEXT(24, PublicId),
        TEXT(28, SystemId),
        TEXT(32, InternalSubset),
        TEXT(36, Options),
    };
    return all;
}
std::span<const TemplateText<IRV_ExportDataXHTMLTemplate>> textsOf(const IRV_ExportDataXHTMLTemplate*) {
    using Each = IRV_ExportDataXHTMLTemplate;
    static constexpr TemplateText<Each> all[] = {TEXT(8, Name), TEXT(12, Comment), TEXT(16, XHTML)};
    return all;
}
#undef TEXT

template <typename Template>
std::uint32_t writeTemplates(RVImageSaveContext& blocks, Template* each) {
    StoredBlock first, last;
    for (; each; each = each->Next()) {
        const auto texts = textsOf(each);
        const StoredBlock record = blocks.rvImageOutBlock(texts.back().offset + 4);
        if (last.number != 0) last.put<std::uint32_t>(0, record.number);
        record.put<std::uint32_t>(4, last.number);
        for (const auto& text : texts)
            if (IRV_String* value = (each->*text.get)())
                record.put<std::uint32_t>(text.offset, blocks.rvImageOutString(value->GetText()));
        if (first.number == 0) first = record;
        last = record;
    }
    return first.number;
}

template <typename Template, typename List>
void readTemplates(RVImageLoadContext& context, std::uint32_t number, List& list) {
    Template* last = nullptr;
    const auto texts = textsOf(last);
    while (const ImageRecord record = context.take(number, texts.back().offset + 4)) {
        auto* made = new Template;
        if (last)
            last->InsertAfter(made);
        else
            list.append(*made);
        last = made;
        for (const auto& text : texts)
            if (const std::uint32_t value = record.block(text.offset))
                (made->*text.set)(heldText(context.rvImageInString(value)).Get());
        number = record.block(0);
    }
}

// The records form a chain that begins with the XML export. If a later one exists, empty records precede it.
struct ExportRecord {
    std::u16string_view keyword;
    RecordLayout layout;
};
std::span<const ExportRecord> exportRecords() {
    static const ExportRecord all[] = {
        {u"export.xml", RecordLayout(RVXMLExport(RVInstance()).attributes(), exportSize, {{0, xmlExport}})},
        {u"export.pdf", RecordLayout(RVPDFExport(RVInstance()).attributes(), pdfSize, {{0, pdfExport}})},
        {u"export.xhtml",
         RecordLayout(RVXHTMLExport(RVInstance()).attributes(), xhtmlSize, {{0, xhtmlExport}})},
    };
    return all;
}
const RecordLayout& importLayout() {
    static const RecordLayout layout(RVXMLImport(RVInstance()).attributes(), importSize, {{0, xmlImport}});
    return layout;
}

std::uint32_t rvXMLExportImageOut(ImageWriter& writer) {
    const auto records = exportRecords();
    std::size_t count = records.size();
    while (count > 0 && !givenSettings(writer.instance, records[count - 1].keyword)) --count;
    StoredBlock first, last;
    for (const ExportRecord& stored : records.first(count)) {
        const StoredBlock record = writer.blocks.rvImageOutBlock(stored.layout.size());
        if (first.number == 0) {
            first = record;
        } else {
            last.put<std::uint32_t>(nextOffset, record.number);
            record.put<std::uint32_t>(previousOffset, last.number);
        }
        last = record;
        RVSettings* settings = givenSettings(writer.instance, stored.keyword);
        if (!settings) continue;
        stored.layout.write(writer.expressions, record, settings->self());
        if (auto* xml = dynamic_cast<RVXMLExport*>(settings))
            record.put<std::uint32_t>(xmlTemplateOffset, writeTemplates(writer.blocks, xml->list().first()));
        if (auto* xhtml = dynamic_cast<RVXHTMLExport*>(settings))
            record.put<std::uint32_t>(xhtmlTemplateOffset,
                                      writeTemplates(writer.blocks, xhtml->list().first()));
    }
    return first.number;
}

// Returns whether a record only contains a link to the next one.
bool isEmpty(const ImageRecord& record, std::size_t start, std::size_t size) {
    for (std::size_t offset = start; offset < size; offset += 2)
        if (record.get<std::uint16_t>(offset) != 0) return false;
    return true;
}

void rvXMLExportImageIn(RVImageLoadContext& context, std::uint32_t number) {
    for (const ExportRecord& stored : exportRecords()) {
        const ImageRecord record = context.take(number, stored.layout.size());
        if (!record) return;
        number = record.block(nextOffset);
        const bool isXml = stored.keyword == u"export.xml", isXhtml = stored.keyword == u"export.xhtml";
        if (!isXhtml && number != 0 && isEmpty(record, isXml ? 4 : 8, stored.layout.size())) continue;
        auto& settings = giveSettings<RVExportSettings>(context, stored.keyword);
        stored.layout.read(context, record, settings.self());
        if (isXml)
            readTemplates<CRV_ExportDataXMLTemplate>(context, record.block(xmlTemplateOffset),
                                                     static_cast<RVXMLExport&>(settings).list());
        if (isXhtml) {
            readTemplates<CRV_ExportDataXHTMLTemplate>(context, record.block(xhtmlTemplateOffset),
                                                       static_cast<RVXHTMLExport&>(settings).list());
        }
        settings.changed();
        if (isXhtml) return;
    }
}

}  // namespace

void writeSettings(ImageWriter& writer, const StoredBlock& instanceRecord) {
    for (const WebRecord& stored : webRecords()) {
        RVSettings* settings = givenSettings(writer.instance, stored.keyword);
        if (!settings) continue;
        const StoredBlock record = writer.blocks.rvImageOutBlock(stored.layout.size());
        stored.layout.write(writer.expressions, record, settings->self());
        if (const RVHtmlLink* link = selfLinkOf(*settings))
            record.put<std::uint32_t>(selfLinkOffset, rvImageOutHtmlLink(writer.expressions, *link));
        instanceRecord.put<std::uint32_t>(stored.offset, record.number);
    }
    instanceRecord.put<std::uint32_t>(exportsOffset, rvXMLExportImageOut(writer));
    if (auto* import = dynamic_cast<RVXMLImport*>(givenSettings(writer.instance, u"import.xml"))) {
        const StoredBlock record = writer.blocks.rvImageOutBlock(importSize);
        importLayout().write(writer.expressions, record, import->self());
        instanceRecord.put<std::uint32_t>(importsOffset, record.number);
        instanceRecord.put<std::uint32_t>(traceFileOffset, writer.blocks.stringOrNone(import->traceFile));
    }
}

void readSettings(RVImageLoadContext& context, const ImageRecord& instanceRecord) {
    for (const WebRecord& stored : webRecords()) {
        const ImageRecord record = context.take(instanceRecord.block(stored.offset), stored.layout.size());
        if (!record) continue;
        auto& settings = giveSettings<RVSettings>(context, stored.keyword);
        stored.layout.read(context, record, settings.self());
        if (RVHtmlLink* link = selfLinkOf(settings))
            rvImageInHtmlLink(context, record.block(selfLinkOffset), *link);
        settings.changed();
    }
    rvXMLExportImageIn(context, instanceRecord.block(exportsOffset));
    if (const ImageRecord record = context.take(instanceRecord.block(importsOffset), importSize)) {
        auto& import = giveSettings<RVXMLImport>(context, u"import.xml");
        importLayout().read(context, record, import.self());
        import.traceFile = context.rvImageInString(instanceRecord.block(traceFileOffset));
        import.changed();
    }
}

}  // namespace rowvane
