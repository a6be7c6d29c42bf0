#include "core/statement.h"

#include "column/column_gob.h"
#include "core/attribute_table.h"
#include "core/band.h"
#include "core/gob.h"
#include "core/instance.h"
#include "core/report_attributes.h"
#include "core/rich_text.h"
#include "core/syntax_read.h"
#include "data/stored_rows.h"
#include "data/table_statement.h"
#include "objects/bitmap_gob.h"
#include "objects/button_gob.h"
#include "objects/compute_gob.h"
#include "objects/crosstab_gob.h"
#include "objects/groupbox_gob.h"
#include "objects/inkpic_gob.h"
#include "objects/report_gob.h"
#include "objects/shape_gobs.h"
#include "objects/tableblob_gob.h"
#include "objects/text_gob.h"
#include "objects/tree_settings.h"
#include "xml/export_settings.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

template <typename Gob>
bool object(RVSyntaxContext& context, int) {
    return readGob(context, std::make_unique<Gob>()) != nullptr;
}

template <RVBandKind kind>
bool band(RVSyntaxContext& context, int number) {
    return readBand(context, kind, number);
}

bool readReportAttributes(RVSyntaxContext& context) {
    while (auto keyword = context.tokens.next(TokenKind::Word)) {
        const AttributeTable::Entry* entry = reportAttributes().find(*keyword);
        void* holder = &context.instance;
        if (!entry) {
            RVRichTextSettings& richText = richTextOf(context.instance);
            entry = richText.attributes().find(*keyword);
            holder = richText.self();
        }
        if (!entry || !context.tokens.matchOperator(u"=") || !readAttribute(context, *entry, holder))
            return syntaxError(context);
    }
    return true;
}

// Read twice: whether the mouse selects cells follows from the style, unless the statement says it.
bool report(RVSyntaxContext& context, int) {
    const std::size_t start = context.tokens.mark();
    if (!readReportAttributes(context)) return false;
    context.instance.selectedMouse = context.instance.isGridLike();
    context.tokens.rewind(start);
    return readReportAttributes(context);
}

bool table(RVSyntaxContext& context, int) {
    return readTable(context);
}

bool group(RVSyntaxContext& context, int) {
    return readGroup(context);
}

// A second statement of a kind takes the place of the first.
template <typename Settings>
bool settings(RVSyntaxContext& context, int) {
    std::unique_ptr<RVSettings> made;
    if constexpr (std::is_constructible_v<Settings, const RVInstance&>)
        made = std::make_unique<Settings>(context.instance);
    else
        made = std::make_unique<Settings>();
    auto& all = context.instance.settings;
    std::erase_if(all, [&](const auto& old) { return old->keyword() == made->keyword(); });
    all.push_back(std::move(made));
    return all.back()->read(context);
}

bool tree(RVSyntaxContext& context, int) {
    return readTree(context);
}

// sparse(names="region\tcity"): columns whose value is left out while it repeats.
bool sparse(RVSyntaxContext& context, int) {
    std::optional<std::u16string> names;
    while (context.tokens.matchWord(u"names")) {
        names = context.tokens.matchOperator(u"=") ? readString(context) : std::nullopt;
        if (!names) return false;
    }
    if (names) context.instance.sparseNames = std::move(*names);
    return names.has_value();
}

bool data(RVSyntaxContext& context, int) {
    return readStoredRows(context);
}

// Kept for old definitions; it never holds anything.
bool combine(RVSyntaxContext&, int) {
    return true;
}

constexpr bool needsTable = true, creatable = true;

constexpr Statement all[] = {
    {u"rowvane", report},
    {u"header", band<RVBandKind::Header>},
    {u"detail", band<RVBandKind::Detail>},
    {u"footer", band<RVBandKind::Footer>},
    {u"summary", band<RVBandKind::Summary>},
    {u"table", table},
    {u"group", group, needsTable},
    {u"tree", tree, needsTable},
    {u"sparse", sparse},
    {u"combine", combine},
    {u"data", data, needsTable},
    {u"htmltable", settings<RVHTMLTable>},
    {u"htmlgen", settings<RVHTMLGen>},
    {u"xhtmlgen", settings<RVXHTMLGen>},
    {u"cssgen", settings<RVCSSGen>},
    {u"xmlgen", settings<RVXMLGen>},
    {u"xsltgen", settings<RVXSLTGen>},
    {u"jsgen", settings<RVJSGen>},
    {u"export.xml", settings<RVXMLExport>},
    {u"import.xml", settings<RVXMLImport>},
    {u"export.pdf", settings<RVPDFExport>},
    {u"export.xhtml", settings<RVXHTMLExport>},
    {u"report", object<RVReportGob>, needsTable, creatable},
    {u"bitmap", object<RVBitmapGob>, needsTable, creatable},
    {u"button", object<RVButtonGob>, needsTable, creatable},
    {u"column", object<RVColumnGob>, needsTable, creatable},
    {u"compute", object<RVComputeGob>, needsTable, creatable},
    {u"crosstab", object<RVCrosstabGob>, needsTable, creatable},
    {u"ellipse", object<RVEllipseGob>, needsTable, creatable},
    {u"groupbox", object<RVGroupBoxGob>, needsTable, creatable},
    {u"inkpic", object<RVInkPicGob>, needsTable, creatable},
    {u"line", object<RVLineGob>, needsTable, creatable},
    {u"oval", object<RVEllipseGob>, needsTable, creatable},
    {u"rectangle", object<RVRectGob>, needsTable, creatable},
    {u"roundrectangle", object<RVRoundRectGob>, needsTable, creatable},
    {u"tableblob", object<RVTableBlobGob>, needsTable, creatable},
    {u"text", object<RVTextGob>, needsTable, creatable},
};

}  // namespace

std::span<const Statement> statements() {
    return all;
}

}  // namespace rowvane
