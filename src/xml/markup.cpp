#include "xml/markup.h"

#include <iconv.h>

#include <algorithm>

#include "platform/text/code_page.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool isBlank(char16_t unit) {
    return unit == u' ' || unit == u'\t' || unit == u'\n' || unit == u'\r';
}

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

void appendCharacter(std::u16string& out, char32_t code) {
    if (code < 0x10000) {
        out += static_cast<char16_t>(code);
        return;
    }
    out += static_cast<char16_t>(0xD7C0 + (code >> 10));
    out += static_cast<char16_t>(0xDC00 + (code & 0x3FF));
}

class Reader {
 public:
    explicit Reader(std::u16string_view text) : text_(text) {
        if (text_.starts_with(u'\uFEFF')) ++at_;
    }

    Result<XmlDocument> read() {
        XmlDocument document;
        if (!readDeclaration(document) || !readAround(document, true) || !readElements(document.root) ||
            !readAround(document, false))
            return failure();
        return document;
    }

 private:
    // Whoever walks a tree needs a call for each level.
    static constexpr std::size_t deepest = 500;

    Error failure() const {
        const auto line =
            1 + std::count(text_.begin(), text_.begin() + static_cast<std::ptrdiff_t>(at_), u'\n');
        return Error{-1, u"Line " + fromUtf8(std::to_string(line)) + u": " + std::u16string(reason_)};
    }
    bool fail(std::u16string_view reason) {
        if (reason_.empty()) reason_ = reason;
        return false;
    }

    bool atEnd() const { return at_ >= text_.size(); }
    bool sees(std::u16string_view sign) const { return text_.substr(at_).starts_with(sign); }
    bool take(std::u16string_view sign) {
        if (!sees(sign)) return false;
        at_ += sign.size();
        return true;
    }
    bool skipBlanks() {
        const std::size_t start = at_;
        while (!atEnd() && isBlank(text_[at_])) ++at_;
        return at_ > start;
    }
    bool readName(std::u16string& name) {
        const std::size_t start = at_;
        while (!atEnd()) {
            const Character next = characterAt(text_, at_);
            if (!(at_ == start ? startsName(next.code) : continuesName(next.code))) break;
            at_ += next.length;
        }
        name = text_.substr(start, at_ - start);
        return at_ > start || fail(u"A name is missing.");
    }
    // Up to a sign, which is passed.
    bool readUntil(std::u16string_view sign, std::u16string& text) {
        const std::size_t end = text_.find(sign, at_);
        if (end == text_.npos) return fail(u"The end of the document comes too early.");
        text.clear();
        while (at_ < end)
            if (!readCharacter(text)) return false;
        at_ = end + sign.size();
        return true;
    }
    // Line ends of every kind are one.
    bool readCharacter(std::u16string& out) {
        const Character next = characterAt(text_, at_);
        if (!isCharacter(next.code)) return fail(u"There is a character that XML doesn't allow.");
        if (next.code == U'\r') {
            if (at_ + 1 >= text_.size() || text_[at_ + 1] != u'\n') out += u'\n';
        } else {
            out.append(text_, at_, next.length);
        }
        at_ += next.length;
        return true;
    }
    bool readReference(std::u16string& out) {
        constexpr std::pair<std::u16string_view, char16_t> known[] = {
            {u"&lt;", u'<'}, {u"&gt;", u'>'}, {u"&amp;", u'&'}, {u"&quot;", u'"'}, {u"&apos;", u'\''}};
        for (const auto& [name, sign] : known)
            if (take(name)) {
                out += sign;
                return true;
            }
        if (!take(u"&#")) return fail(u"There is an entity that isn't known.");
        const unsigned base = take(u"x") ? 16 : 10;
        char32_t code = 0;
        const std::size_t start = at_;
        for (; !atEnd() && text_[at_] != u';' && code <= 0x10FFFF; ++at_) {
            const char16_t sign = text_[at_], letter = sign | 0x20;
            unsigned digit = base;
            if (isDigit(sign))
                digit = sign - u'0';
            else if (letter >= u'a' && letter <= u'f')
                digit = letter - u'a' + 10u;
            if (digit >= base) return fail(u"There is a character reference that can't be read.");
            code = code * base + digit;
        }
        if (at_ == start || !take(u";") || !isCharacter(code))
            return fail(u"There is a character reference that can't be read.");
        appendCharacter(out, code);
        return true;
    }

    bool readAttributes(XmlNode& element) {
        while (skipBlanks() && !atEnd() && text_[at_] != u'>' && text_[at_] != u'/' && text_[at_] != u'?') {
            std::u16string name, value;
            if (!readName(name)) return false;
            skipBlanks();
            if (!take(u"=")) return fail(u"An attribute has no value.");
            skipBlanks();
            const char16_t quote = atEnd() ? u'\0' : text_[at_];
            if (quote != u'"' && quote != u'\'') return fail(u"The value of an attribute has no quotes.");
            for (++at_; !atEnd() && text_[at_] != quote;) {
                if (text_[at_] == u'<') return fail(u"There is a \"<\" in an attribute.");
                if (text_[at_] == u'&') {
                    if (!readReference(value)) return false;
                    continue;
                }
                const std::size_t before = value.size();
                if (!readCharacter(value)) return false;
                if (value.size() > before && isBlank(value.back())) value.back() = u' ';
            }
            if (atEnd()) return fail(u"The end of the document comes too early.");
            ++at_;
            element.attributes.emplace_back(std::move(name), std::move(value));
        }
        if (element.attributes.size() < 2) return true;
        std::vector<std::u16string_view> names;
        for (const auto& attribute : element.attributes) names.push_back(attribute.first);
        std::ranges::sort(names);
        if (std::ranges::adjacent_find(names) != names.end())
            return fail(u"An element has an attribute twice.");
        return true;
    }

    bool readDeclaration(XmlDocument& document) {
        if (!sees(u"<?xml") || at_ + 5 >= text_.size() || !isBlank(text_[at_ + 5])) return true;
        at_ += 5;
        XmlNode said;
        if (!readAttributes(said)) return false;
        if (!take(u"?>")) return fail(u"The declaration has no end.");
        document.isDeclared = true;
        if (auto* version = said.attribute(u"version")) document.version = *version;
        if (auto* standalone = said.attribute(u"standalone")) document.standalone = *standalone;
        return true;
    }

    // An instruction or comment, behind "<".
    bool readAside(std::vector<XmlNode>& to) {
        XmlNode node;
        if (take(u"!--")) {
            node.kind = XmlNode::Kind::Comment;
            if (!readUntil(u"--", node.text)) return false;
            if (!take(u">")) return fail(u"There is a \"--\" in a comment.");
        } else {
            ++at_;
            node.kind = XmlNode::Kind::Instruction;
            if (!readName(node.name)) return false;
            if (equalCaseBlind(node.name, u"xml"))
                return fail(u"The declaration doesn't stand at the start.");
            if (!skipBlanks() && !sees(u"?>")) return fail(u"An instruction can't be read.");
            if (!readUntil(u"?>", node.text)) return false;
        }
        to.push_back(std::move(node));
        return true;
    }

    // What stands before the root element, or behind it.
    bool readAround(XmlDocument& document, bool isBefore) {
        for (skipBlanks(); !atEnd(); skipBlanks()) {
            if (!take(u"<")) return fail(u"There is text outside the root element.");
            if (sees(u"!--") || sees(u"?")) {
                if (!readAside(document.beside)) return false;
            } else if (isBefore && document.documentType.empty() && take(u"!DOCTYPE")) {
                if (!skipBlanks() || !readName(document.documentType) || !skipDocumentType()) return false;
            } else {
                return isBefore || fail(u"There is more than one root element.");
            }
        }
        return !isBefore || fail(u"There is no root element.");
    }

    // Its declarations don't count: nothing here checks by them.
    bool skipDocumentType() {
        for (bool inSubset = false; !atEnd(); ++at_) {
            const char16_t sign = text_[at_];
            if (sign == u'"' || sign == u'\'') {
                at_ = std::min(text_.find(sign, at_ + 1), text_.size());
            } else if (sees(u"<!--")) {
                at_ = text_.find(u"-->", at_ + 4);
                if (at_ == text_.npos) at_ = text_.size();
            } else if (sees(u"<?")) {
                at_ = std::min(text_.find(u"?>", at_), text_.size());
            } else if (sign == u'[') {
                inSubset = true;
            } else if (sign == u']') {
                inSubset = false;
            } else if (sign == u'>' && !inSubset) {
                ++at_;
                return true;
            }
            if (atEnd()) break;
        }
        at_ = text_.size();
        return fail(u"The document type has no end.");
    }

    // The root with all that it holds, behind its "<".
    bool readElements(XmlNode& root) {
        std::vector<XmlNode*> open;
        if (!readTag(root, open)) return false;
        while (!open.empty()) {
            if (atEnd()) return fail(u"The end of the document comes too early.");
            XmlNode& parent = *open.back();
            if (take(u"</")) {
                std::u16string name;
                if (!readName(name)) return false;
                skipBlanks();
                if (name != parent.name || !take(u">")) return fail(u"An end tag doesn't fit its element.");
                open.pop_back();
            } else if (take(u"<![CDATA[")) {
                XmlNode node{.kind = XmlNode::Kind::CData};
                if (!readUntil(u"]]>", node.text)) return false;
                parent.children.push_back(std::move(node));
            } else if (take(u"<")) {
                if (sees(u"!--") || sees(u"?")) {
                    if (!readAside(parent.children)) return false;
                    continue;
                }
                if (open.size() >= deepest) return fail(u"There are too many elements inside each other.");
                if (!readTag(parent.children.emplace_back(), open)) return false;
            } else if (!readText(parent)) {
                return false;
            }
        }
        return true;
    }

    bool readTag(XmlNode& element, std::vector<XmlNode*>& open) {
        if (!readName(element.name) || !readAttributes(element)) return false;
        if (take(u"/>")) return true;
        if (!take(u">")) return fail(u"A tag has no end.");
        open.push_back(&element);
        return true;
    }

    bool readText(XmlNode& parent) {
        XmlNode node{.kind = XmlNode::Kind::Text};
        while (!atEnd() && text_[at_] != u'<') {
            if (sees(u"]]>")) return fail(u"There is a \"]]>\" in a text.");
            if (text_[at_] == u'&' ? !readReference(node.text) : !readCharacter(node.text)) return false;
        }
        parent.children.push_back(std::move(node));
        return true;
    }

    const std::u16string_view text_;
    std::size_t at_ = 0;
    std::u16string_view reason_;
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
    return Reader(text).read();
}

// All that the system knows. None in an encoding that it doesn't, or where the bytes are no text in it.
static std::optional<std::u16string> decodeByName(std::string_view bytes, const std::string& encoding) {
    const iconv_t converter = iconv_open("UTF-16LE", encoding.c_str());
    if (converter == reinterpret_cast<iconv_t>(-1)) return std::nullopt;
    std::u16string text(bytes.size() + 1, u'\0');
    char *from = const_cast<char*>(bytes.data()), *to = reinterpret_cast<char*>(text.data());
    std::size_t left = bytes.size(), room = text.size() * sizeof(char16_t);
    const bool isWhole = iconv(converter, &from, &left, &to, &room) != static_cast<std::size_t>(-1);
    iconv_close(converter);
    if (!isWhole) return std::nullopt;
    text.resize(text.size() - room / sizeof(char16_t));
    return text;
}

std::optional<std::u16string> decodeXml(std::string_view bytes) {
    const bool isMarked =
        bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF") || bytes.starts_with("\xEF\xBB\xBF");
    if (isMarked) return decodeText(bytes);
    using namespace std::string_view_literals;
    if (bytes.starts_with("<\0"sv)) return decodeText("\xFF\xFE" + std::string(bytes));
    if (bytes.starts_with("\0<"sv)) return decodeText("\xFE\xFF" + std::string(bytes));

    const std::string_view head = bytes.substr(0, bytes.find("?>"));
    std::u16string encoding = u"utf-8";
    if (const std::size_t place = head.find("encoding"); head.starts_with("<?xml") && place != head.npos) {
        const std::size_t start = head.find_first_of("\"'", place);
        if (start == head.npos) return std::nullopt;
        encoding = toLower(fromUtf8(head.substr(start + 1, head.find(head[start], start + 1) - start - 1)));
    }
    if (encoding == u"utf-8" || encoding == u"us-ascii") return fromUtf8(bytes);
    if (encoding == u"iso-8859-1") {
        std::u16string text;
        text.reserve(bytes.size());
        for (char byte : bytes) text += static_cast<unsigned char>(byte);
        return text;
    }
    constexpr std::u16string_view windows = u"windows-";
    if (encoding.starts_with(windows))
        return CodePage::of(textToLong(std::u16string_view(encoding).substr(windows.size()))).decode(bytes);
    return decodeByName(bytes, toUtf8(encoding));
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
