#include <algorithm>

#include "core/attributes/settings_of.h"
#include "core/definition/report_lists.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "objects/report_gob.h"
#include "platform/text/text.h"
#include "xml/export_rows.h"
#include "xml/export_settings.h"

// Creates the template of an export: the one that the settings select, or a generated one with all columns.

namespace rowvane {

namespace {

std::u16string textOf(IRV_String* text) {
    return text && text->GetText() ? text->GetText() : u"";
}

// Settings have a value and an optional expression, which takes precedence.
RVAttribute compiled(RVInstance& instance, IRV_String* expression, RootKind kind) {
    const std::u16string text = textOf(expression);
    return text.empty() ? nullptr : rvExprCompile(instance, text, kind, Split::Whole);
}
bool isOn(RVInstance& instance, std::int32_t value, IRV_String* expression) {
    RVAttribute root = compiled(instance, expression, RootKind::Boolean);
    if (!root) root = compiled(instance, expression, RootKind::Measure);
    return (root ? rvExprEvalIntAttr(instance, root) : value) != 0;
}

void readOptions(XmlExport& wanted, const std::u16string& options) {
    const Result<XmlDocument> read = parseXml(options);
    if (!read) return;
    const std::pair<std::u16string_view, std::u16string*> known[] = {
        {u"rootname", &wanted.tableName}, {u"prefix", &wanted.prefix}, {u"uri", &wanted.uri}};
    for (const XmlNode& part : read->root.children)
        if (part.name == u"schema")
            for (const XmlNode& option : part.children)
                for (const auto& [name, value] : known)
                    if (option.name == name) *value = trimSpace(option.content());
}

XmlNode element(std::u16string_view name) {
    return {.name = xmlNameFor(name)};
}
XmlNode valueElement(std::u16string_view name) {
    XmlNode node = element(name);
    node.children.push_back({.kind = XmlNode::Kind::Text, .text = std::u16string(name)});
    return node;
}

// Creates an element for each row, with one child for each column. With groups, these elements are inside one
// element for each group level, which contains the values that the group is based on.
XmlNode patternOfColumns(RVInstance& instance, const std::u16string& rootName, bool inGroups) {
    nameColumns(instance);
    if (instance.style == RVPresentationStyle::Composite) {
        objectNames(instance, Listed::Objects);  // gives each object a name, which the template then uses
        XmlNode root = element(rootName);
        for (const auto& object : instance.detail->objects()) {
            if (object->kind() != RVGobKind::Report) continue;
            root.children.push_back(valueElement(object->name));
            root.children.back().name = xmlNameFor(static_cast<RVReportGob&>(*object).definition);
        }
        return root;
    }
    const RVTableBlock& table = *instance.table;
    std::vector<int> grouped;
    XmlNode root = element(rootName), first = element(rootName + u"_row");
    std::vector<XmlNode> levels;
    levels.push_back(std::move(first));
    const std::size_t depth = inGroups ? instance.groups.size() : 0;
    for (std::size_t level = 0; level < depth; ++level) {
        for (const RVAttribute& by : instance.groups[level]->by) {
            const int column = by ? table.findColumn(toLower(trimSpace(by->source))) : 0;
            if (!column || std::find(grouped.begin(), grouped.end(), column) != grouped.end()) continue;
            grouped.push_back(column);
            levels.back().children.push_back(valueElement(table.column(column).name));
        }
        const auto number = fromUtf8(std::to_string(levels.size()));
        levels.push_back(element(rootName + u"_group" + number));
        levels.back().attributes.emplace_back(bandAttribute, levels.size() > depth ? u"detail" : u"group");
    }
    if (depth == 0) levels.back().attributes.emplace_back(bandAttribute, u"detail");
    for (int number = 1; number <= table.columnCount(); ++number) {
        const RVColumnDef& column = table.column(number);
        if (column.destroyed || column.compute || column.type == RVColumnType::Blob) continue;
        if (std::find(grouped.begin(), grouped.end(), number) == grouped.end())
            levels.back().children.push_back(valueElement(column.name));
    }
    while (levels.size() > 1) {
        XmlNode inner = std::move(levels.back());
        levels.pop_back();
        levels.back().children.push_back(std::move(inner));
    }
    root.children.push_back(std::move(levels.front()));
    return root;
}

}  // namespace

std::u16string XmlExport::qualified(std::u16string_view name) const {
    return prefix.empty() || uri.empty() ? std::u16string(name) : prefix + u":" + std::u16string(name);
}
std::u16string XmlExport::schemaNamespace() const {
    return prefix.empty() ? u"xmlns" : u"xmlns:" + prefix;
}

bool isBand(const XmlNode& element) {
    const std::u16string* band = element.attribute(bandAttribute);
    return band && (*band == u"group" || *band == u"detail");
}

IRV_DataTemplate* chosenTemplate(RVInstance& instance, IRV_DataTemplateList& list, std::u16string* chosen) {
    std::u16string name = textOf(list.GetName());
    if (const RVAttribute root = compiled(instance, list.GetText(), RootKind::Text))
        name = rvExprEvalStringAttr(instance, root);
    if (chosen) *chosen = name;
    if (name.empty() || !list.GetValue()) return nullptr;
    return list.GetValue()->FindByName(heldText(name).Get());
}

Result<XmlExport> xmlExportOf(RVInstance& instance, std::u16string_view rootName,
                              std::u16string_view encoding) {
    XmlExport wanted;
    wanted.rootName = rootName.empty()
                          ? xmlNameFor(instance.libraryEntry.empty() ? u"data" : instance.libraryEntry)
                          : std::u16string(rootName);
    wanted.repeatsHead = !instance.groups.empty();
    std::u16string pattern;
    IRV_ImportDataXMLTemplate* chosen = nullptr;
    if (auto* xml = settingsOf<RVXMLExport>(instance)) {
        auto& list = static_cast<CRV_ExportDataXMLTemplateList&>(xml->list());
        wanted.metaData = static_cast<MetaData>(std::clamp(list.GetMetaDataType(), 0, 2));
        wanted.metaDataBeside = list.GetSaveMetaData() == 1;
        wanted.headGroups = isOn(instance, list.GetHeadGroupsValue(), list.GetHeadGroupsText());
        wanted.repeatsHead = wanted.headGroups && !instance.groups.empty();
        wanted.indents = isOn(instance, list.GetIncludeWhitespaceValue(), list.GetIncludeWhitespaceText());
        chosen = static_cast<IRV_ImportDataXMLTemplate*>(chosenTemplate(instance, list));
    }
    if (chosen) {
        pattern = textOf(chosen->GetXML());
        wanted.publicId = textOf(chosen->GetPublicId());
        wanted.systemId = textOf(chosen->GetSystemId());
        wanted.internalSubset = textOf(chosen->GetInternalSubset());
        readOptions(wanted, textOf(chosen->GetOptions()));
        if (isXmlName(textOf(chosen->GetName()))) wanted.rootName = textOf(chosen->GetName());
    }
    if (!pattern.empty()) {
        Result<XmlDocument> read = parseXml(pattern);
        if (!read) return Error{-1, u"The XML template can't be read. " + read.error().text};
        wanted.pattern = std::move(*read);
        if (wanted.pattern.isDeclared) wanted.encoding = textOf(chosen->GetEncoding());
    } else {
        wanted.pattern = {.isDeclared = true, .version = u"1.0", .standalone = u"no"};
        wanted.pattern.root = patternOfColumns(instance, wanted.rootName, wanted.headGroups);
        wanted.encoding = encoding;
    }
    // Don't generate a document type if the template specifies one.
    const bool hasDocumentType =
        !wanted.publicId.empty() || !wanted.systemId.empty() || !wanted.internalSubset.empty();
    if (wanted.metaData == MetaData::DocumentType && hasDocumentType) wanted.metaData = MetaData::None;
    return wanted;
}

}  // namespace rowvane
