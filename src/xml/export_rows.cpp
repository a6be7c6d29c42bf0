/*
 * Writes the rows of a report as an XML document, either into a string or to a file. Both ways
 * share writeRowsAsXml, which writes what precedes the rows and leaves the rows to
 * writeRowsInTemplate. For a file, the writer hands its text on in pieces to XmlFile, and a schema
 * or document type kept beside the data follows as a second file. The name of the encoding decides
 * both which letters the writer may use and whether XmlFile accepts the text.
 */
#include "xml/export_rows.h"

#include <algorithm>
#include <optional>

#include "core/instance.h"
#include "platform/text/text.h"
#include "xml/metadata.h"
#include "xml/row_writer.h"

namespace rowvane {

namespace {

void writeAside(XmlWriter& out, const XmlNode& node) {
    if (node.kind == XmlNode::Kind::Comment)
        out.comment(node.text);
    else
        out.instruction(node.name, node.text);
}

// Returns the Unicode encoding with this name; nothing for older encodings.
std::optional<TextEncoding> unicodeNamed(std::u16string_view name) {
    // An empty name counts as UTF-8, which is what XML assumes for a document that declares no
    // encoding.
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
// Older encodings that are identical to ASCII in its range.
bool extendsAscii(std::u16string_view name) {
    // These are beginnings of names, so "iso-8859-" covers both ISO-8859-1 and ISO-8859-15.
    constexpr std::u16string_view starts[] = {u"us-ascii", u"iso-8859-", u"windows-",  u"gb2312",
                                              u"big5",     u"euc-",      u"shift_jis", u"koi8-"};
    return std::any_of(std::begin(starts), std::end(starts),
                       [name](std::u16string_view start) { return startsWithCaseBlind(name, start); });
}
// Older encodings get a writer limited to ASCII letters, because XmlFile refuses any other
// character for them.
XmlWriter writerFor(const XmlExport& wanted) {
    const bool isUnicode = unicodeNamed(wanted.encoding).has_value();
    return XmlWriter(wanted.indents, isUnicode ? XmlWriter::Letters::All : XmlWriter::Letters::Ascii);
}

// Writes a document to a file.
class XmlFile {
 public:
    XmlFile(const std::u16string& fileName, const std::u16string& encoding)
        : file_(OutputFile::create(toUtf8(fileName))),
          encoding_(encoding),
          unicode_(unicodeNamed(encoding)),
          fits_(unicode_ || extendsAscii(encoding)) {}

    // A piece that doesn't fit makes the whole document unfit, and later pieces are dropped. For
    // an older encoding, "é" (0xE9) is enough. ASCII text has the same bytes there as in UTF-8, so
    // it can be written as UTF-8.
    void write(std::u16string_view text) {
        const bool isAscii =
            unicode_ || std::all_of(text.begin(), text.end(), [](char16_t unit) { return unit < 0x80; });
        fits_ = fits_ && isAscii;
        if (fits_ && file_) file_->writeText(text, unicode_.value_or(TextEncoding::Utf8));
    }
    // An unsuitable encoding is reported even if creating the file failed as well.
    Status close() {
        if (!fits_)
            return Error{-1, u"The XML document can't be saved in the encoding \"" + encoding_ + u"\"."};
        return file_ ? file_->close() : Status(file_.error());
    }

 private:
    Result<OutputFile> file_;
    const std::u16string encoding_;
    // Must stay before `fits_`, whose initial value is computed from it.
    const std::optional<TextEncoding> unicode_;
    bool fits_;
};

}  // namespace

// The order is that of XML: declaration, document type, comments and instructions, then the root
// element. A schema inside the document needs an outer element named `tableName` that holds both
// the schema and the root.
static Status writeRowsAsXml(RVInstance& instance, const XmlExport& wanted, std::u16string_view metaDataFile,
                             XmlWriter& out) {
    const XmlDocument& pattern = wanted.pattern;
    const bool hasSchema = wanted.metaData == MetaData::Schema, isWithin = !wanted.metaDataBeside;
    const bool hasType = wanted.metaData == MetaData::DocumentType;
    if (pattern.isDeclared)
        out.declaration(pattern.version, wanted.encoding,
                        hasType ? (isWithin ? u"yes" : u"no") : std::u16string_view(pattern.standalone));
    const std::u16string root = hasSchema ? wanted.qualified(pattern.root.name) : pattern.root.name;
    // A generated document type replaces the one of the template. Otherwise the name given here
    // has to be that of the outermost element, which is `tableName` if the schema is inside.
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
        // A schema location is a pair of namespace and file, such as "urn:a b.xsd". Without a
        // namespace, the other attribute takes the file name alone.
        if (!wanted.uri.empty()) out.attribute(wanted.schemaNamespace(), wanted.uri);
        if (!isWithin && wanted.uri.empty())
            out.attribute(u"xsi:noNamespaceSchemaLocation", metaDataFile);
        else if (!isWithin)
            out.attribute(u"xsi:schemaLocation", wanted.uri + u" " + std::u16string(metaDataFile));
    }
    if (Status written = writeRowsInTemplate(instance, wanted, out); !written) return written;
    out.close();
    // Closes the outer element that was opened for the schema.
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
    // A dot in a folder name is no ending: "a.b/data" becomes "a.b/data.xsd", and "out/data.xml"
    // becomes "out/data.xsd". A document called "data.xsd" gets "data.xsd.xsd".
    const bool hasEnding = dot != documentName.npos && documentName.find(u'/', dot) == documentName.npos;
    const std::u16string_view ending = wanted.metaData == MetaData::Schema ? u".xsd" : u".dtd";
    std::u16string name(hasEnding ? documentName.substr(0, dot) : documentName);
    name += ending;
    // the schema must not overwrite the data
    return name == documentName ? name.append(ending) : name;
}

Status saveXml(RVInstance& instance, const std::u16string& fileName, TextEncoding encoding) {
    // The root element is named after the file, up to the first dot.
    std::u16string name = fileName.starts_with(u"/dev/") ? u"" : fileName.substr(fileName.rfind(u'/') + 1);
    // For "/tmp/sales 2.q1.xml" this leaves "sales 2", which the next step turns into "sales_2". A
    // name without a dot stays whole.
    name.resize(std::min(name.find(u'.'), name.size()));
    std::replace(name.begin(), name.end(), u' ', u'_');
    const std::u16string_view encodingName = encoding == TextEncoding::Utf8             ? u"UTF-8"
                                             : encoding == TextEncoding::Utf16BigEndian ? u"UTF-16BE"
                                                                                        : u"UTF-16LE";
    // Comes before the file is created, so a template that can't be parsed creates none. A file
    // name that is no XML name, such as "2024", is not used for the root.
    Result<XmlExport> wanted = xmlExportOf(instance, isXmlName(name) ? name : u"", encodingName);
    if (!wanted) return wanted.error();
    const std::u16string beside = metaDataFileName(*wanted, fileName);
    // The document refers to its schema by the bare file name, since both files are in the same
    // folder.
    const std::u16string location = beside.substr(beside.rfind(u'/') + 1);
    // Declared before the writer, which keeps a reference to it.
    XmlFile file(fileName, wanted->encoding);
    XmlWriter out = writerFor(*wanted);
    out.handOnTo([&file](std::u16string_view piece) { file.write(piece); });
    if (Status written = writeRowsAsXml(instance, *wanted, location, out); !written) return written;
    // Writes the rest that the writer has not handed on yet.
    file.write(out.take());
    const Status saved = file.close();
    // The second file is not touched unless the document itself was saved.
    if (!saved || beside.empty()) return saved;
    const bool isSchema = wanted->metaData == MetaData::Schema;
    XmlFile description(beside, wanted->encoding);
    description.write(isSchema ? schemaDocument(instance, *wanted) : typeDocument(instance, *wanted));
    return description.close();
}

}  // namespace rowvane
