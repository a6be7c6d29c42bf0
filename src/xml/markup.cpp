#include "xml/markup.h"

#include <algorithm>

#include "platform/text/text.h"

namespace rowvane {

namespace {

bool isCharacter(char32_t code) {
    if (code < 0x20) return code == U'\t' || code == U'\n' || code == U'\r';
    return code <= 0x10FFFF && (code < 0xD800 || code > 0xDFFF) && code != 0xFFFE && code != 0xFFFF;
}

bool startsName(char32_t code) {
    if (code < 0x80) return code == U'_' || code == U':' || (code | 0x20) - U'a' < 26;
    constexpr std::pair<char32_t, char32_t> ranges[] = {
        {0xC0, 0xD6},     {0xD8, 0xF6},     {0xF8, 0x2FF},    {0x370, 0x37D},
        {0x37F, 0x1FFF},  {0x200C, 0x200D}, {0x2070, 0x218F}, {0x2C00, 0x2FEF},
        {0x3001, 0xD7FF}, {0xF900, 0xFDCF}, {0xFDF0, 0xFFFD}, {0x10000, 0xEFFFF}};
    return std::any_of(std::begin(ranges), std::end(ranges),
                       [code](const auto& range) { return code >= range.first && code <= range.second; });
}
bool continuesName(char32_t code) {
    return startsName(code) || isDigit(code) || code == U'-' || code == U'.' || code == 0xB7 ||
           (code >= 0x300 && code <= 0x36F) || code == 0x203F || code == 0x2040;
}

class TreeBuilder final : public XmlEvents {
 public:
    void open(std::string_view name, const Attributes& attributes) override {
        XmlNode& element = open_.empty() ? document_.root : open_.back()->children.emplace_back();
        element.name = fromUtf8(name);
        for (const auto& [attribute, value] : attributes)
            element.attributes.emplace_back(fromUtf8(attribute), fromUtf8(value));
        open_.push_back(&element);
    }
    void close() override { open_.pop_back(); }
    void text(std::string_view text, bool isCData) override {
        std::vector<XmlNode>& siblings = open_.back()->children;
        const XmlNode::Kind kind = isCData ? XmlNode::Kind::CData : XmlNode::Kind::Text;
        if (siblings.empty() || siblings.back().kind != kind) siblings.push_back({.kind = kind});
        siblings.back().text += fromUtf8(text);
    }
    void declaration(std::string_view version, std::string_view standalone) override {
        document_.isDeclared = true;
        document_.version = fromUtf8(version);
        document_.standalone = fromUtf8(standalone);
    }
    void comment(std::string_view text) override {
        siblings().push_back({.kind = XmlNode::Kind::Comment, .text = fromUtf8(text)});
    }
    void instruction(std::string_view target, std::string_view data) override {
        siblings().push_back(
            {.kind = XmlNode::Kind::Instruction, .name = fromUtf8(target), .text = fromUtf8(data)});
    }
    void documentType(std::string_view name) override { document_.documentType = fromUtf8(name); }

    XmlDocument take() { return std::move(document_); }

 private:
    std::vector<XmlNode>& siblings() { return open_.empty() ? document_.beside : open_.back()->children; }

    XmlDocument document_;
    std::vector<XmlNode*> open_;
};

}  // namespace

const std::u16string* XmlNode::attribute(std::u16string_view wanted) const {
    for (const auto& [name, value] : attributes)
        if (name == wanted) return &value;
    return nullptr;
}

bool XmlNode::hasElements() const {
    return std::any_of(children.begin(), children.end(),
                       [](const XmlNode& child) { return child.kind == Kind::Element; });
}

std::u16string XmlNode::content() const {
    std::u16string all;
    for (const XmlNode& child : children)
        if (child.kind == Kind::Text || child.kind == Kind::CData) all += child.text;
    return all;
}

Result<XmlDocument> parseXml(std::u16string_view text) {
    TreeBuilder tree;
    if (Status read = readXml(text, tree); !read) return read.error();
    return tree.take();
}

bool isXmlName(std::u16string_view name) {
    return !name.empty() && xmlNameFor(name) == name;
}

std::u16string xmlNameFor(std::u16string_view text) {
    std::u16string name;
    for (std::size_t at = 0; at < text.size();) {
        const Character next = characterAt(text, at);
        const bool fits = continuesName(next.code) && next.code != U':';
        if (at == 0 && fits && !startsName(next.code)) name += u'_';
        if (fits)
            name.append(text, at, next.length);
        else
            name += u'_';
        at += next.length;
    }
    return name.empty() ? u"_" : name;
}

// --- Writing

void XmlWriter::endTag() {
    if (std::exchange(inTag_, false)) out_ += u'>';
}

void XmlWriter::newLine() {
    if (!indents_) return;
    if (!out_.empty() || isBegun_) out_ += u'\n';
    out_.append(2 * open_.size(), u' ');
}

void XmlWriter::escape(std::u16string_view text, bool inAttribute) {
    constexpr auto isPlain = [](char16_t unit) {
        return unit >= u' ' && unit < 0x7F && unit != u'<' && unit != u'>' && unit != u'&' && unit != u'"';
    };
    for (std::size_t at = 0; at < text.size();) {
        std::size_t end = at;
        while (end < text.size() && isPlain(text[end])) ++end;
        out_.append(text, at, end - at);
        if ((at = end) == text.size()) break;
        const Character next = characterAt(text, at);
        at += next.length;
        switch (next.code) {
            case U'<':
                out_ += u"&lt;";
                break;
            case U'>':
                out_ += u"&gt;";
                break;
            case U'&':
                out_ += u"&amp;";
                break;
            case U'\r':
                out_ += u"&#13;";
                break;
            case U'"':
            case U'\t':
            case U'\n':
                if (inAttribute)
                    out_ += next.code == U'"' ? u"&quot;" : next.code == U'\t' ? u"&#9;" : u"&#10;";
                else
                    out_ += static_cast<char16_t>(next.code);
                break;
            default: {
                const char32_t code = isCharacter(next.code) ? next.code : 0xFFFD;
                if (code < 0x80 || letters_ == Letters::All)
                    appendCharacter(out_, code);
                else
                    out_.append(u"&#").append(fromUtf8(std::to_string(std::uint32_t{code}))) += u';';
            }
        }
    }
}

void XmlWriter::declaration(std::u16string_view version, std::u16string_view encoding,
                            std::u16string_view standalone) {
    out_.append(u"<?xml version=\"").append(version).append(u"\"");
    if (!encoding.empty()) out_.append(u" encoding=\"").append(encoding).append(u"\"");
    if (!standalone.empty()) out_.append(u" standalone=\"").append(standalone).append(u"\"");
    out_ += u"?>";
}

void XmlWriter::documentType(std::u16string_view name, std::u16string_view publicId,
                             std::u16string_view systemId, std::u16string_view subset) {
    newLine();
    out_.append(u"<!DOCTYPE ").append(name);
    if (!publicId.empty()) out_.append(u" PUBLIC \"").append(publicId).append(u"\"");
    if (publicId.empty() && !systemId.empty()) out_ += u" SYSTEM";
    if (!publicId.empty() || !systemId.empty()) {
        const char16_t quote = systemId.find(u'"') == systemId.npos ? u'"' : u'\'';
        ((out_ += u' ') += quote).append(systemId) += quote;
    }
    if (!subset.empty()) out_.append(u" [").append(subset).append(u"]");
    out_ += u'>';
}

void XmlWriter::open(std::u16string_view name) {
    endTag();
    if (open_.empty() || !open_.back().hasText) newLine();
    if (!open_.empty()) open_.back().hasElements = true;
    (out_ += u'<').append(name);
    open_.push_back({std::u16string(name)});
    inTag_ = true;
}

void XmlWriter::attribute(std::u16string_view name, std::u16string_view value) {
    (out_ += u' ').append(name).append(u"=\"");
    escape(value, true);
    out_ += u'"';
}

void XmlWriter::text(std::u16string_view text) {
    if (text.empty()) return;
    endTag();
    open_.back().hasText = true;
    escape(text, false);
}

void XmlWriter::cdata(std::u16string_view text) {
    const bool isAscii = std::all_of(text.begin(), text.end(), [](char16_t unit) { return unit < 0x80; });
    if (letters_ == Letters::Ascii && !isAscii) return this->text(text);
    endTag();
    open_.back().hasText = true;
    out_ += u"<![CDATA[";
    for (std::size_t at = 0; at < text.size();) {
        if (text.substr(at).starts_with(u"]]>")) {
            out_ += u"]]]]><![CDATA[>";
            at += 3;
            continue;
        }
        const Character next = characterAt(text, at);
        appendCharacter(out_, isCharacter(next.code) ? next.code : 0xFFFD);
        at += next.length;
    }
    out_ += u"]]>";
}

void XmlWriter::instruction(std::u16string_view target, std::u16string_view data) {
    endTag();
    if (open_.empty()) newLine();
    out_.append(u"<?").append(target);
    if (!data.empty()) (out_ += u' ').append(data);
    out_ += u"?>";
}

void XmlWriter::comment(std::u16string_view text) {
    endTag();
    if (open_.empty()) newLine();
    out_.append(u"<!--").append(text).append(u"-->");
}

void XmlWriter::close() {
    constexpr std::size_t piece = 1 << 15;
    const Open element = std::move(open_.back());
    open_.pop_back();
    if (std::exchange(inTag_, false)) {
        out_ += u"/>";
    } else {
        if (element.hasElements && !element.hasText) newLine();
        out_.append(u"</").append(element.name) += u'>';
    }
    if (!reader_ || out_.size() < piece) return;
    reader_(out_);
    out_.clear();
    isBegun_ = true;
}

}  // namespace rowvane
