#include "xml/export_rows.h"

#include <algorithm>
#include <optional>

#include "core/attributes/settings_of.h"
#include "core/definition/report_lists.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "layout/nested_report.h"
#include "objects/report_gob.h"
#include "platform/text/text.h"
#include "xml/export_settings.h"
#include "xml/export_values.h"
#include "xml/metadata.h"

namespace rowvane {

namespace {

std::u16string textOf(IRV_String* text) {
    return text && text->GetText() ? text->GetText() : u"";
}

// The settings have a value and, where it may change, an expression in whose place it then stands.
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

// One element for each row, with one for each column; inside one for each group level, with what it is
// grouped by.
XmlNode patternOfColumns(RVInstance& instance, const std::u16string& rootName, bool inGroups) {
    nameColumns(instance);
    if (instance.style == RVPresentationStyle::Composite) {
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

// A template with its values found once for all rows.
struct Item {
    XmlNode::Kind kind;
    std::u16string name;
    XmlValue value;
    std::vector<std::pair<std::u16string, XmlValue>> attributes;
    std::vector<Item> children;
    bool isBand = false;
};

class RowWriter {
 public:
    RowWriter(RVInstance& instance, const XmlExport& wanted, XmlWriter& out)
        : instance_(instance),
          at_(instance, 0),
          wanted_(wanted),
          out_(out),
          root_(itemOf(wanted.pattern.root)) {
        levels_ = static_cast<int>(instance.groups.size());
        count_ = instance.style == RVPresentationStyle::Composite
                     ? 0
                     : static_cast<int>(instance.table->data().primary.size());
    }

    void writeAttributes() { writeAttributes(root_); }
    // Of a template of a report inside this one.
    const std::optional<Error>& failure() const { return failure_; }

    // What stands in the root element. Values around the rows are those of the first one.
    void writeContent() {
        path_.assign(1, &root_);
        while (const Item* next = bandInside(*path_.back())) {
            if (next->isBand) break;
            path_.push_back(next);
        }
        at_.moveTo(0);
        if (!bandInside(*path_.back())) {
            writeChildren(root_);
            return;
        }
        const bool inGroups = levels_ > 0 && wanted_.headGroups;
        if (inGroups && count_ == 0) return;  // there is no group that these elements could stand for
        openPath();
        const std::vector<Item>& last = path_.back()->children;
        const std::size_t start = bandAt(last);
        for (int row = 0; row < count_;) {
            if (row > 0 && inGroups && instance_.groupBreaks.firstLevelThatBreaks(row) == 0) {
                for (std::size_t i = path_.size(); i > 1; --i) out_.close();
                at_.moveTo(row);
                openPath();
            }
            row = writeBand(last, start, row, inGroups ? 1 : 0);
        }
        at_.moveTo(0);
        // What follows the element that holds the rows.
        for (std::size_t i = path_.size(); i-- > 1;) {
            out_.close();
            const std::vector<Item>& around = path_[i - 1]->children;
            for (std::size_t next = placeOf(around, path_[i]) + 1; next < around.size(); ++next)
                write(around[next]);
        }
    }

 private:
    static constexpr int noLevel = 0;

    Item itemOf(const XmlNode& node) {
        Item item{.kind = node.kind, .name = node.name, .value = {}, .attributes = {}, .children = {}};
        if (node.kind == XmlNode::Kind::Text)
            item.value = XmlValue::of(instance_, node.text);
        else if (node.kind == XmlNode::Kind::CData)
            item.value = XmlValue::ofMarked(instance_, node.text, false);
        else if (node.kind != XmlNode::Kind::Element)
            item.value.literal = node.text;
        if (node.kind != XmlNode::Kind::Element) return item;
        if (wanted_.metaData == MetaData::Schema) item.name = wanted_.qualified(node.name);
        for (const auto& [name, value] : node.attributes)
            if (name == bandAttribute && (value == u"group" || value == u"detail"))
                // Without groups, only the rows repeat.
                item.isBand = value == u"detail" || (!instance_.groups.empty() && wanted_.headGroups);
            else
                item.attributes.emplace_back(name, XmlValue::ofMarked(instance_, value, true));
        for (const XmlNode& child : node.children) {
            // White space that only makes the template readable.
            const bool isSpace = child.kind == XmlNode::Kind::Text && trimSpace(child.text).empty();
            if (!isSpace) item.children.push_back(itemOf(child));
        }
        return item;
    }

    static std::size_t placeOf(const std::vector<Item>& items, const Item* item) {
        return static_cast<std::size_t>(item - items.data());
    }
    static std::size_t bandAt(const std::vector<Item>& items) {
        return static_cast<std::size_t>(
            std::find_if(items.begin(), items.end(), [](const Item& item) { return item.isBand; }) -
            items.begin());
    }
    // The first child that repeats, or that has one inside; null when none has.
    static const Item* bandInside(const Item& item) {
        for (const Item& child : item.children)
            if (child.isBand || bandInside(child)) return &child;
        return nullptr;
    }

    // The elements around the rows, up to where these begin.
    void openPath() {
        for (std::size_t i = 0; i < path_.size(); ++i) {
            if (i > 0) {
                out_.open(path_[i]->name);
                writeAttributes(*path_[i]);
            }
            const std::vector<Item>& children = path_[i]->children;
            const std::size_t end = i + 1 < path_.size() ? placeOf(children, path_[i + 1]) : bandAt(children);
            for (std::size_t child = 0; child < end; ++child) write(children[child]);
        }
    }

    // What repeats, once, with the rows that it takes. Answers the row behind them.
    int writeBand(const std::vector<Item>& items, std::size_t start, int row, int level) {
        int next = row;
        for (std::size_t i = start; i < items.size(); ++i) {
            at_.moveTo(std::max(row, next - 1));
            next = std::max(next, write(items[i], level));
        }
        return std::max(next, row + 1);
    }

    // Answers the row behind those that were written inside.
    int write(const Item& item, int level = noLevel) {
        const int row = instance_.evaluation.row;
        switch (item.kind) {
            case XmlNode::Kind::Element:
                break;
            case XmlNode::Kind::Instruction:
                out_.instruction(item.name, item.value.literal);
                return row;
            case XmlNode::Kind::Comment:
                out_.comment(item.value.literal);
                return row;
            default:
                if (RVReportGob* report = item.value.report()) {
                    writeReport(*report);
                    return row;
                }
                valueOf(item.value);
                item.kind == XmlNode::Kind::Text ? out_.text(text_) : out_.cdata(text_);
                return row;
        }
        out_.open(item.name);
        writeAttributes(item);
        const int next = writeChildren(item, level);
        out_.close();
        return next;
    }

    int writeChildren(const Item& item, int level = noLevel) {
        const int row = instance_.evaluation.row;
        const std::size_t band = level == noLevel ? item.children.size() : bandAt(item.children);
        int next = row;
        for (std::size_t i = 0; i < band; ++i) {
            at_.moveTo(std::max(row, next - 1));
            next = std::max(next, write(item.children[i], level));
        }
        if (band == item.children.size()) return next;
        // The rows of one group: up to where one of this level or of one around it starts.
        next = row;
        do {
            next = writeBand(item.children, band, next, level + 1);
        } while (next < count_ && !startsGroup(next, level));
        return next;
    }

    bool startsGroup(int row, int level) const {
        const std::int32_t started = instance_.groupBreaks.firstLevelThatBreaks(row, levels_);
        return started < levels_ && started <= level;
    }

    // What its own document would have in the root element.
    void writeReport(RVReportGob& report) {
        RVInstance* child = RVNestedReport::of(instance_, report).showFor(instance_.evaluation.row);
        if (!child) return;
        Result<XmlExport> wanted = xmlExportOf(*child, xmlNameFor(report.definition));
        if (!wanted) {
            failure_ = wanted.error();
            return;
        }
        // One schema describes both.
        wanted->metaData = wanted_.metaData;
        wanted->prefix = wanted_.prefix;
        wanted->uri = wanted_.uri;
        RowWriter rows(*child, *wanted, out_);
        rows.writeContent();
        if (rows.failure_) failure_ = rows.failure_;
    }

    void valueOf(const XmlValue& value) {
        text_.clear();
        value.append(text_, instance_, wanted_.metaData == MetaData::Schema);
    }

    void writeAttributes(const Item& item) {
        for (const auto& [name, value] : item.attributes) {
            valueOf(value);
            out_.attribute(name, text_);
        }
        const bool mayBeNil = wanted_.metaData == MetaData::Schema && item.children.size() == 1 &&
                              item.children[0].kind == XmlNode::Kind::Text &&
                              !item.children[0].value.isLiteral() && !item.children[0].value.report();
        if (!mayBeNil) return;
        valueOf(item.children[0].value);
        if (text_.empty()) out_.attribute(u"xsi:nil", u"true");
    }

    RVInstance& instance_;
    const AtRow at_;
    const XmlExport& wanted_;
    XmlWriter& out_;
    const Item root_;
    int levels_ = 0, count_ = 0;
    std::vector<const Item*> path_;  // from the root to the element that holds the rows
    std::u16string text_;
    std::optional<Error> failure_;
};

void writeAside(XmlWriter& out, const XmlNode& node) {
    if (node.kind == XmlNode::Kind::Comment)
        out.comment(node.text);
    else
        out.instruction(node.name, node.text);
}

// Where every character has a place. None for older encodings.
std::optional<TextEncoding> unicodeNamed(std::u16string_view name) {
    constexpr std::pair<std::u16string_view, TextEncoding> known[] = {
        {u"", TextEncoding::Utf8},
        {u"utf-8", TextEncoding::Utf8},
        {u"utf-16", TextEncoding::Utf16LittleEndian},
        {u"utf-16le", TextEncoding::Utf16LittleEndian},
        {u"utf-16be", TextEncoding::Utf16BigEndian}};
    for (const auto& [each, encoding] : known)
        if (equalCaseBlind(name, each)) return encoding;
    return std::nullopt;
}
// Older ones in which ASCII is itself.
bool extendsAscii(std::u16string_view name) {
    constexpr std::u16string_view starts[] = {u"us-ascii", u"iso-8859-", u"windows-",  u"gb2312",
                                              u"big5",     u"euc-",      u"shift_jis", u"koi8-"};
    return std::any_of(std::begin(starts), std::end(starts),
                       [name](std::u16string_view start) { return startsWithCaseBlind(name, start); });
}
XmlWriter writerFor(const XmlExport& wanted) {
    const bool isUnicode = unicodeNamed(wanted.encoding).has_value();
    return XmlWriter(wanted.indents, isUnicode ? XmlWriter::Letters::All : XmlWriter::Letters::Ascii);
}

// A document on its way into a file.
class XmlFile {
 public:
    XmlFile(const std::u16string& fileName, const std::u16string& encoding)
        : file_(OutputFile::create(toUtf8(fileName))),
          encoding_(encoding),
          unicode_(unicodeNamed(encoding)),
          fits_(unicode_ || extendsAscii(encoding)) {}

    void write(std::u16string_view text) {
        const bool isAscii =
            unicode_ || std::all_of(text.begin(), text.end(), [](char16_t unit) { return unit < 0x80; });
        fits_ = fits_ && isAscii;
        if (fits_ && file_) file_->writeText(text, unicode_.value_or(TextEncoding::Utf8));
    }
    Status close() {
        if (!fits_)
            return Error{-1, u"The XML document can't be saved in the encoding \"" + encoding_ + u"\"."};
        return file_ ? file_->close() : Status(file_.error());
    }

 private:
    Result<OutputFile> file_;
    const std::u16string encoding_;
    const std::optional<TextEncoding> unicode_;
    bool fits_;
};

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
    // A template with a document type of its own keeps it.
    const bool hasDocumentType =
        !wanted.publicId.empty() || !wanted.systemId.empty() || !wanted.internalSubset.empty();
    if (wanted.metaData == MetaData::DocumentType && hasDocumentType) wanted.metaData = MetaData::None;
    return wanted;
}

static Status writeRowsAsXml(RVInstance& instance, const XmlExport& wanted, std::u16string_view metaDataFile,
                             XmlWriter& out) {
    const XmlDocument& pattern = wanted.pattern;
    const bool hasSchema = wanted.metaData == MetaData::Schema, isWithin = !wanted.metaDataBeside;
    const bool hasType = wanted.metaData == MetaData::DocumentType;
    if (pattern.isDeclared)
        out.declaration(pattern.version, wanted.encoding,
                        hasType ? (isWithin ? u"yes" : u"no") : std::u16string_view(pattern.standalone));
    const std::u16string root = hasSchema ? wanted.qualified(pattern.root.name) : pattern.root.name;
    if (hasType)
        out.documentType(root, u"", isWithin ? u"" : metaDataFile,
                         isWithin ? u"\r\n" + typeDeclarations(instance, wanted) : u"");
    else if (!pattern.documentType.empty() || !wanted.publicId.empty() || !wanted.systemId.empty() ||
             !wanted.internalSubset.empty())
        out.documentType(hasSchema && isWithin ? wanted.tableName : root, wanted.publicId, wanted.systemId,
                         wanted.internalSubset);
    for (const XmlNode& node : pattern.beside) writeAside(out, node);
    if (hasSchema && isWithin) {
        out.open(wanted.tableName);
        writeSchema(instance, wanted, Beside::No, out);
    }
    out.open(root);
    if (hasSchema) {
        out.attribute(u"xmlns:xsi", u"http://www.w3.org/2001/XMLSchema-instance");
        if (!wanted.uri.empty()) out.attribute(wanted.schemaNamespace(), wanted.uri);
        if (!isWithin && wanted.uri.empty())
            out.attribute(u"xsi:noNamespaceSchemaLocation", metaDataFile);
        else if (!isWithin)
            out.attribute(u"xsi:schemaLocation", wanted.uri + u" " + std::u16string(metaDataFile));
    }
    RowWriter rows(instance, wanted, out);
    rows.writeAttributes();
    rows.writeContent();
    if (rows.failure()) return *rows.failure();
    out.close();
    if (hasSchema && isWithin) out.close();
    return ok();
}

Result<std::u16string> rowsAsXml(RVInstance& instance, const XmlExport& wanted,
                                 std::u16string_view metaDataFile) {
    XmlWriter out = writerFor(wanted);
    if (Status written = writeRowsAsXml(instance, wanted, metaDataFile, out); !written)
        return written.error();
    return out.take();
}

std::u16string metaDataFileName(const XmlExport& wanted, std::u16string_view documentName) {
    if (wanted.metaData == MetaData::None || !wanted.metaDataBeside) return {};
    const std::size_t dot = documentName.rfind(u'.');
    const bool hasEnding = dot != documentName.npos && documentName.find(u'/', dot) == documentName.npos;
    const std::u16string_view ending = wanted.metaData == MetaData::Schema ? u".xsd" : u".dtd";
    std::u16string name(hasEnding ? documentName.substr(0, dot) : documentName);
    name += ending;
    // Or it would take the place of the data.
    return name == documentName ? name.append(ending) : name;
}

Status saveXml(RVInstance& instance, const std::u16string& fileName, TextEncoding encoding) {
    // The file names the document, up to its first dot.
    std::u16string name = fileName.starts_with(u"/dev/") ? u"" : fileName.substr(fileName.rfind(u'/') + 1);
    name.resize(std::min(name.find(u'.'), name.size()));
    std::replace(name.begin(), name.end(), u' ', u'_');
    const std::u16string_view encodingName = encoding == TextEncoding::Utf8             ? u"UTF-8"
                                             : encoding == TextEncoding::Utf16BigEndian ? u"UTF-16BE"
                                                                                        : u"UTF-16LE";
    Result<XmlExport> wanted = xmlExportOf(instance, isXmlName(name) ? name : u"", encodingName);
    if (!wanted) return wanted.error();
    const std::u16string beside = metaDataFileName(*wanted, fileName);
    const std::u16string location = beside.substr(beside.rfind(u'/') + 1);
    XmlFile file(fileName, wanted->encoding);
    XmlWriter out = writerFor(*wanted);
    out.handOnTo([&file](std::u16string_view piece) { file.write(piece); });
    if (Status written = writeRowsAsXml(instance, *wanted, location, out); !written) return written;
    file.write(out.take());
    const Status saved = file.close();
    if (!saved || beside.empty()) return saved;
    const bool isSchema = wanted->metaData == MetaData::Schema;
    XmlFile description(beside, wanted->encoding);
    description.write(isSchema ? schemaDocument(instance, *wanted) : typeDocument(instance, *wanted));
    return description.close();
}

}  // namespace rowvane
