#include "html/markup_filter.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "html/markup.h"
#include "platform/text/text.h"
#include "xml/markup.h"

namespace rowvane {

namespace {

template <std::size_t count>
bool isOneOf(std::u16string_view name, const std::u16string_view (&names)[count]) {
    return std::ranges::find(names, name) != std::end(names);
}

// A text that stores for each character whether it comes from data or from the author of the definition.
class MarkedText {
 public:
    explicit MarkedText(const TextPieces& pieces) {
        for (const TextPiece& piece : pieces) {
            text_ += piece.text;
            isData_.resize(text_.size(), piece.isData);
        }
    }

    std::size_t size() const { return text_.size(); }
    char16_t operator[](std::size_t at) const { return at < text_.size() ? text_[at] : u'\0'; }
    bool isData(std::size_t at) const { return at < isData_.size() && isData_[at]; }
    bool hasData(std::size_t start, std::size_t end) const {
        while (start < end && !isData(start)) ++start;
        return start < end;
    }
    std::u16string_view part(std::size_t start, std::size_t end) const {
        return std::u16string_view(text_).substr(start, end - start);
    }
    // Returns where the run of characters with the same origin as the one at `start` ends; at most `end`.
    std::size_t runEnd(std::size_t start, std::size_t end) const {
        std::size_t at = start;
        while (at < end && isData(at) == isData(start)) ++at;
        return at;
    }

 private:
    std::u16string text_;
    std::vector<bool> isData_;
};

bool isNameSign(char16_t sign) {
    return sign < 0x80 &&
           (isLetterOrDigit(sign) || sign == u'-' || sign == u'.' || sign == u':' || sign == u'_');
}

// --- Attribute values from data

// Returns the scheme of an address as browsers read it: they skip blanks and control characters. Returns an
// empty string if the address has none.
std::u16string schemeOf(std::u16string_view address) {
    // The length of the longest scheme that is checked.
    constexpr std::size_t longest = std::u16string_view(u"javascript").size();
    std::u16string scheme;
    for (const char16_t unit : address) {
        if (unit == u':') return toLower(scheme);
        if (unit == u'/' || unit == u'?' || unit == u'#' || scheme.size() > longest) break;
        if (unit > u' ') scheme += unit;
    }
    return {};
}

bool mayLeadTo(std::u16string_view address, AddressOf use) {
    const std::u16string scheme = schemeOf(address);
    if (scheme == u"data") {
        const std::u16string_view rest = address.substr(address.find(u':') + 1);
        return use == AddressOf::Picture && toLower(rest.substr(0, 6)) == u"image/";
    }
    return scheme != u"javascript" && scheme != u"vbscript";
}

// Returns what browsers load from an address in this attribute.
AddressOf useOf(std::u16string_view element, std::u16string_view name) {
    constexpr std::u16string_view code[] = {u"script", u"link", u"base"},
                                  pictures[] = {u"img", u"input", u"source"};
    if (isOneOf(element, code)) return AddressOf::Code;
    const bool isPicture = name == u"background" || name == u"poster" ||
                           ((name == u"src" || name == u"srcset") && isOneOf(element, pictures));
    return isPicture ? AddressOf::Picture : AddressOf::Link;
}

// Returns whether the style closes all quotes and brackets that it opens.
bool isClosed(std::u16string_view style) {
    char16_t quote = 0;
    int open = 0;
    for (const char16_t unit : style) {
        if (quote != 0)
            quote = unit == quote ? u'\0' : quote;
        else if (unit == u'"' || unit == u'\'')
            quote = unit;
        else if (unit == u'(')
            ++open;
        else if (unit == u')' && --open < 0)
            return false;
    }
    return quote == 0 && open == 0;
}

// Returns those declarations of a style ("color:red;border:1px solid") that can't load files or move the
// element.
std::u16string harmlessStyle(std::u16string_view style) {
    constexpr std::u16string_view known[] = {u"color",       u"background-color", u"width",
                                             u"height",      u"text-align",       u"vertical-align",
                                             u"line-height", u"white-space",      u"text-decoration"};
    std::u16string result;
    while (!style.empty()) {
        const std::size_t end = std::min(style.find(u';'), style.size()),
                          colon = style.substr(0, end).find(u':');
        if (colon != style.npos) {
            const std::u16string property = toLower(trimSpace(style.substr(0, colon)));
            const std::u16string_view value = trimSpace(style.substr(colon + 1, end - colon - 1));
            const bool isKnown =
                isOneOf(property, known) || property.starts_with(u"font") || property.starts_with(u"border");
            const std::u16string_view signs =
                toLower(value.substr(0, 3)) == u"rgb" ? u" #.,%-'\"()/" : u" #.,%-'\"";
            const bool isPlain = std::ranges::all_of(value, [signs](char16_t unit) {
                return isLetterOrDigit(unit) || signs.find(unit) != signs.npos;
            });
            if (isKnown && isPlain && isClosed(value))
                result.append(property).append(u":").append(value).append(u";");
        }
        style.remove_prefix(std::min(end + 1, style.size()));
    }
    return result;
}

// Appends data to a style sheet or to the "style" attribute of an element. Where a declaration can begin,
// data can consist of whole declarations. Elsewhere it can only be a part of one, and can't end it.
void appendToStyle(std::u16string& out, std::u16string_view data) {
    const std::size_t last = out.find_last_not_of(u" \t\r\n");
    if (last == out.npos || out[last] == u';' || out[last] == u'{') return void(out += harmlessStyle(data));
    const bool isWhole = data.find_first_of(u"'\"") == data.npos && isClosed(data);
    appendCssText(out, data, isWhole ? u";:{}[]\"'\\*@=" : u";:{}[]\"'\\*@=()");
}

// Returns the value of an attribute that comes from data, or nothing if data must not set this attribute.
std::optional<std::u16string> harmlessValue(std::u16string_view element, std::u16string_view name,
                                            std::u16string value) {
    constexpr std::u16string_view known[] = {
        u"title",   u"lang",        u"dir",     u"class",   u"alt",         u"target", u"width",
        u"height",  u"size",        u"colspan", u"rowspan", u"cellpadding", u"border", u"color",
        u"bgcolor", u"bordercolor", u"face",    u"align",   u"cellspacing", u"valign", u"nowrap"};
    if (name == u"style") {
        value = harmlessStyle(value);
        return value.empty() ? std::nullopt : std::optional(std::move(value));
    }
    const bool isAddress = name == u"href" || name == u"src";
    const AddressOf use = useOf(element, name);
    if (isAddress ? use != AddressOf::Code && mayLeadTo(value, use) : isOneOf(name, known)) return value;
    return std::nullopt;
}

// Returns whether the value contains an address that runs a script, and who wrote the scheme of this address.
// Browsers read many attributes as lists of addresses, or as text that contains some. So an address can begin
// at each word.
enum class ScriptSource : std::uint8_t { None, Author, Data };
ScriptSource scriptSourceIn(const MarkedText& value, AddressOf use, bool isOneAddress) {
    ScriptSource result = ScriptSource::None;
    const std::size_t last = isOneAddress ? std::min<std::size_t>(value.size(), 1) : value.size();
    for (std::size_t start = 0; start < last; ++start) {
        if (start > 0 && (value[start] <= u' ' || isLetterOrDigit(value[start - 1]))) continue;
        const std::u16string_view address = value.part(start, value.size());
        if (mayLeadTo(address, use)) continue;
        if (value.hasData(start, start + address.find(u':') + 1)) return ScriptSource::Data;
        result = ScriptSource::Author;
    }
    return result;
}

// Returns the value of an attribute that the author wrote, with the data in it escaped. Character references
// in `value` are already decoded. Returns nothing if data would run a script.
std::optional<std::u16string> valueWithData(std::u16string_view element, std::u16string_view name,
                                            const MarkedText& value) {
    // All attributes that aren't listed here may contain addresses.
    constexpr std::u16string_view texts[] = {u"title", u"alt",   u"value", u"placeholder",
                                             u"label", u"class", u"id",    u"name"},
                                  addresses[] = {u"href", u"src",    u"action", u"formaction", u"xlink:href",
                                                 u"data", u"poster", u"cite",   u"background", u"longdesc"};
    const AddressOf use = useOf(element, name);
    const bool isText = isOneOf(name, texts) || name.starts_with(u"data-") || name.starts_with(u"aria-");
    const bool isStyle = name == u"style";  // which can't run scripts
    bool isScript = name.starts_with(u"on") || name == u"srcdoc";
    if (!isText && !isStyle && !isScript) {
        const ScriptSource source = scriptSourceIn(value, use, isOneOf(name, addresses));
        if (source == ScriptSource::Data) return std::nullopt;
        isScript = source == ScriptSource::Author;
    }
    std::u16string result;
    for (std::size_t at = 0, next; at < value.size(); at = next) {
        next = value.runEnd(at, value.size());
        const std::u16string_view part = value.part(at, next);
        if (!value.isData(at) || isText)
            result += part;
        else if (isScript)
            appendScriptValue(result, part);
        else if (isStyle)
            appendToStyle(result, part);
        else if (use == AddressOf::Code)
            appendUrlEncoded(result, part);
        else
            result += part;
    }
    return result;
}

// --- Tags

struct TagAttribute {
    std::size_t start, end;  // in the text
    std::u16string name;
    // The value without character references, or nothing if the attribute must be left out.
    std::optional<std::u16string> value;
    bool hasValue = false;
    bool hasNoData = true;  // neither its name nor its value contains data
};

// Reads the attributes of a tag up to the character that ends it. Data can't end a tag or a value that the
// author began.
class AttributeReader {
 public:
    AttributeReader(const MarkedText& text, std::u16string_view element, std::size_t at, bool isDataTag)
        : text_(text), element_(element), at_(at), isDataTag_(isDataTag) {}

    std::size_t at() const { return at_; }

    // Returns false at the end of the tag.
    bool next(TagAttribute& attribute) {
        while (at_ < text_.size() && !endsTag(at_) && (isBlank(at_) || text_[at_] == u'/' || isStray(at_)))
            ++at_;
        if (at_ == text_.size() || endsTag(at_)) return false;
        attribute = {.start = at_};
        while (at_ < text_.size() && !isBlank(at_) && !isOneOfSigns(at_, u"=>/")) ++at_;
        const bool isData = text_.hasData(attribute.start, at_);
        attribute.name = toLower(text_.part(attribute.start, at_));
        attribute.end = at_;
        readValue(attribute, isData);
        attribute.hasNoData = !text_.hasData(attribute.start, attribute.end);
        return true;
    }

 private:
    bool endsTag(std::size_t at) const { return text_[at] == u'>' && text_.isData(at) == isDataTag_; }
    bool isBlank(std::size_t at) const { return isSpace(text_[at]); }
    bool isOneOfSigns(std::size_t at, std::u16string_view signs) const {
        return signs.find(text_[at]) != signs.npos;
    }
    // Returns whether the character can't begin a name.
    bool isStray(std::size_t at) const { return isOneOfSigns(at, u"=>\"'<"); }

    // Decodes the character references in the author's text. In data, "&" is an ordinary character.
    MarkedText withoutEscapes(std::size_t start, std::size_t end) const {
        TextPieces pieces;
        for (std::size_t next; start < end; start = next) {
            next = text_.runEnd(start, end);
            const std::u16string_view part = text_.part(start, next);
            const bool isData = text_.isData(start);
            pieces.push_back({isData ? std::u16string(part) : withoutReferences(part), isData});
        }
        return MarkedText(pieces);
    }

    void readValue(TagAttribute& attribute, bool isData) {
        std::size_t at = at_;
        while (isBlank(at)) ++at;
        const bool hasValue = text_[at] == u'=' && (isData || !text_.isData(at));
        std::size_t start = at_, end = at_;
        if (hasValue) {
            const bool byData = text_.isData(at);
            for (++at; isBlank(at) && text_.isData(at) == byData;) ++at;
            const char16_t quote = text_[at];
            const bool isDataQuote = text_.isData(at),
                       isQuoted = (quote == u'"' || quote == u'\'') &&
                                  (byData ? isDataQuote : isData || !isDataQuote);
            start = at += isQuoted;
            const auto isOver = [&](std::size_t here) {
                const bool isDataHere = text_.isData(here);
                // A value that data began ends with the data.
                if ((byData || (isQuoted && isDataQuote)) && !isDataHere) return true;
                if (isQuoted) return text_[here] == quote && isDataHere == isDataQuote;
                return (isBlank(here) || text_[here] == u'>') && (isData || !isDataHere);
            };
            while (at < text_.size() && !isOver(at)) ++at;
            end = at;
            at_ = at + (isQuoted && text_[at] == quote);
            attribute.end = at_;
        }
        attribute.hasValue = hasValue;
        attribute.value =
            isData ? harmlessValue(element_, attribute.name, withoutReferences(text_.part(start, end)))
                   : valueWithData(element_, attribute.name, withoutEscapes(start, end));
    }

    const MarkedText& text_;
    const std::u16string_view element_;
    std::size_t at_;
    const bool isDataTag_;
};

bool beginsName(char16_t sign) {
    return (sign | 0x20) >= u'a' && (sign | 0x20) <= u'z';
}

// Returns whether this is "<!-- … -->", "<!doctype …>", or something else that browsers treat as a comment.
bool isComment(const MarkedText& text, std::size_t at) {
    const char16_t next = text[at + 1];
    return next == u'!' || next == u'?' || (next == u'/' && !beginsName(text[at + 2]));
}

// The elements that data can contain.
constexpr std::u16string_view harmless[] = {u"a",    u"b",   u"br",    u"code",  u"div",  u"em",
                                            u"font", u"h1",  u"h2",    u"h3",    u"h4",   u"h5",
                                            u"h6",   u"hr",  u"i",     u"img",   u"li",   u"ol",
                                            u"p",    u"pre", u"s",     u"small", u"span", u"strong",
                                            u"sub",  u"sup", u"table", u"u",     u"ul"},
                              tableParts[] = {u"caption", u"col", u"colgroup", u"tbody", u"td",
                                              u"tfoot",   u"th",  u"thead",    u"tr"};

constexpr std::u16string_view scriptElements[] = {u"script", u"style"},
                              plainElements[] = {u"textarea", u"title",   u"xmp",
                                                 u"iframe",   u"noembed", u"noframes"};

class MarkupFilter {
 public:
    explicit MarkupFilter(const MarkedText& text) : text_(text) {}

    std::u16string read() {
        while (at_ < text_.size()) {
            if (text_[at_] == u'<' && takeTag()) continue;
            // Data can't complete a tag that the author began: the "<" is ordinary text.
            if (text_[at_] == u'<' && text_.hasData(at_, std::min(nameEnd(at_) + 1, text_.size()))) {
                out_ += u"&lt;";
                ++at_;
                continue;
            }
            const std::size_t end = std::max(at_ + 1, nextTag());
            appendPart(at_, end);
            at_ = end;
        }
        closeData();
        return std::move(out_);
    }

 private:
    std::size_t nameEnd(std::size_t tag) const {
        std::size_t at = tag + (text_[tag + 1] == u'/' ? 2 : 1);
        while (isNameSign(text_[at])) ++at;
        return at;
    }
    std::size_t nextTag() const {
        std::size_t at = at_;
        while (at < text_.size() && text_[at] != u'<') ++at;
        return at;
    }

    // Appends text between tags.
    void appendPart(std::size_t start, std::size_t end) {
        for (std::size_t next; start < end; start = next) {
            next = text_.runEnd(start, end);
            if (text_.isData(start))
                appendData(text_.part(start, next));
            else
                out_ += text_.part(start, next);
        }
    }
    void appendData(std::u16string_view data) {
        for (std::size_t at; (at = data.find(u'&')) != data.npos;) {
            appendEscapedLines(out_, data.substr(0, at));
            data.remove_prefix(at);
            const std::size_t length = referenceLength(data);
            out_ += length > 0 ? data.substr(0, length) : u"&amp;";
            data.remove_prefix(std::max<std::size_t>(length, 1));
        }
        appendEscapedLines(out_, data);
    }

    void closeLast() {
        out_.append(u"</").append(open_.back()).append(u">");
        open_.pop_back();
    }
    void closeData() {
        while (!open_.empty()) closeLast();
    }

    bool takeTag() {
        const bool isDataTag = text_.isData(at_);
        const bool isEnd = text_[at_ + 1] == u'/';
        const bool hasElements = textOnly_.empty();
        if (isComment(text_, at_) && hasElements && !isDataTag && !text_.isData(at_ + 1))
            return takeComment();
        if (!beginsName(text_[at_ + 1 + isEnd])) return false;
        const std::size_t at = nameEnd(at_);
        const std::u16string name = toLower(text_.part(at_ + 1 + isEnd, at));
        const bool isData = text_.hasData(at_, at);
        const bool isOfTable = isOneOf(name, tableParts);
        if (isData && !(hasElements && (isOfTable || isOneOf(name, harmless)))) return false;
        if (isDataTag && at_ < openUntil_) return false;

        AttributeReader reader(text_, name, at, isDataTag);
        std::u16string attributes;
        std::size_t last = at;
        for (TagAttribute attribute; reader.next(attribute); last = attribute.end)
            if (!isData && attribute.hasNoData)
                attributes.append(u" ").append(text_.part(attribute.start, attribute.end));
            else if (attribute.value)
                appendAttribute(attributes, attribute.name, *attribute.value);
        // The author can begin a tag in one object and end it in another. Data can't: its unfinished tag is
        // ordinary text.
        const std::size_t end = reader.at(), after = std::min(end + 1, text_.size());
        if (isDataTag && text_.runEnd(at_, after) <= end) {
            openUntil_ = text_.runEnd(at_, after);
            return false;
        }
        const std::size_t start = std::exchange(at_, after);
        if (isData) {
            if (!isOfTable || takesRows()) writeData(name, isEnd, attributes);
            return true;
        }
        closeData();
        if (text_.hasData(start, after)) {
            const bool isClosed = end > last && text_[end - 1] == u'/' && !text_.isData(end - 1);
            out_.append(text_.part(start, at)).append(attributes);
            if (after > end) out_ += isClosed ? u"/>" : u">";
        } else {
            out_ += text_.part(start, after);
        }
        if (isOfTable || name == u"table")
            isInTable_ =
                name == u"td" || name == u"th" || name == u"caption" ? isEnd : !isEnd || name != u"table";
        if (isEnd && textOnly_ == name) textOnly_.clear();
        if (!isEnd && hasElements && isOneOf(name, plainElements)) textOnly_ = name;
        // The title of a drawing can contain such elements, too.
        if (!isEnd && isOneOf(name, scriptElements)) takeCode(name);
        return true;
    }

    // Returns whether data can contain parts of a table here. Elsewhere, a row or cell would end the one that
    // contains the object.
    bool takesRows() const { return isInTable_ || std::ranges::find(open_, u"table") != open_.end(); }

    // Writes a tag from data. Every element that data opens is closed, and data can't close other elements.
    void writeData(const std::u16string& name, bool isEnd, std::u16string_view attributes) {
        constexpr std::u16string_view empty[] = {u"br", u"col", u"hr", u"img"};
        constexpr std::size_t deepest = 100;
        if (!isEnd) {
            if (open_.size() == deepest) return;
            out_.append(u"<").append(name).append(attributes).append(u">");
            if (!isOneOf(name, empty)) open_.push_back(name);
        } else if (std::ranges::find(open_, name) != open_.end()) {
            while (open_.back() != name) closeLast();
            closeLast();
        }
    }

    bool takeComment() {
        const bool isComment = text_.part(at_, text_.size()).starts_with(u"<!--");
        const std::u16string_view end = isComment ? u"-->" : u">";
        copyUntil(end, [this](std::u16string_view data) { appendEscaped(out_, data); });
        const std::size_t after = std::min(at_ + end.size(), text_.size());
        out_ += text_.part(std::exchange(at_, after), after);
        return true;
    }

    void takeCode(const std::u16string& name) {
        copyUntil(u"</" + name, [this, isStyle = name == u"style"](std::u16string_view data) {
            isStyle ? appendToStyle(out_, data) : appendScriptValue(out_, data);
        });
    }

    // Copies the text up to the next `end` that the author wrote, and passes the data in it to `appendData`.
    template <typename Append>
    void copyUntil(std::u16string_view end, const Append& appendData) {
        const auto isEnd = [&](std::size_t at) {
            return startsWithCaseBlind(text_.part(at, text_.size()), end) &&
                   !text_.hasData(at, at + end.size());
        };
        while (at_ < text_.size() && !isEnd(at_)) {
            if (!text_.isData(at_)) {
                out_ += text_[at_++];
                continue;
            }
            const std::size_t next = text_.runEnd(at_, text_.size());
            appendData(text_.part(at_, next));
            at_ = next;
        }
    }

    const MarkedText& text_;
    std::size_t at_ = 0;
    std::u16string out_;
    std::vector<std::u16string> open_;  // elements that data opened
    std::size_t openUntil_ = 0;         // the end of data with an unfinished tag; it contains no further tags
    bool isInTable_ = false;            // whether the author's markup is in a table, but not in a cell
    std::u16string
        textOnly_;  // the author's element, such as "textarea", whose content browsers read as text
};

// --- Markup as XML

class XmlMaker {
 public:
    explicit XmlMaker(std::u16string_view text) : text_({{std::u16string(text), false}}) {}

    std::u16string make() {
        while (at_ < text_.size()) {
            if (text_[at_] == u'<' && takeTag()) continue;
            std::size_t end = at_ + 1;
            while (end < text_.size() && text_[end] != u'<') ++end;
            appendEscaped(out_, withoutReferences(text_.part(at_, end)));
            at_ = end;
        }
        while (!open_.empty()) closeLast();
        return std::move(out_);
    }

 private:
    void closeLast() {
        out_.append(u"</").append(open_.back()).append(u">");
        open_.pop_back();
    }

    bool takeTag() {
        const std::u16string_view rest = text_.part(at_, text_.size());
        if (isComment(text_, at_)) {
            const std::u16string_view end = rest.starts_with(u"<!--") ? u"-->" : u">";
            at_ = std::min(rest.find(end), rest.size() - end.size()) + at_ + end.size();
            return true;
        }
        const bool isEnd = rest.substr(1).starts_with(u'/');
        std::size_t at = at_ + 1 + isEnd;
        const std::size_t start = at;
        while (isNameSign(text_[at])) ++at;
        // Names in SVG drawings are case-sensitive.
        const bool isDrawing =
            toLower(text_.part(start, at)) == u"svg" || std::ranges::find(open_, u"svg") != open_.end();
        const auto nameOf = [isDrawing](std::u16string_view name) {
            return isDrawing ? std::u16string(name) : toLower(name);
        };
        const std::u16string name = nameOf(text_.part(start, at));
        if (!isXmlName(name)) return false;
        std::u16string tag = u"<" + name;
        AttributeReader reader(text_, name, at, false);
        std::set<std::u16string> names;
        std::size_t last = at;
        for (TagAttribute attribute; reader.next(attribute); last = attribute.end) {
            std::u16string own = nameOf(text_.part(attribute.start, attribute.start + attribute.name.size()));
            if (own == u"xlink:href") own = u"href";
            const bool isName = isXmlName(own) && own.find(u':') == own.npos;
            if (isName && names.insert(own).second)
                appendAttribute(tag, own, attribute.hasValue ? *attribute.value : own);
        }
        const std::size_t end = reader.at();
        at_ = std::min(end + 1, text_.size());
        if (isEnd) {
            if (std::ranges::find(open_, name) == open_.end()) return true;
            while (open_.back() != name) closeLast();
            closeLast();
            return true;
        }
        // An item ends the previous one.
        constexpr std::u16string_view items[] = {u"li", u"p", u"td", u"th", u"tr", u"option", u"dt", u"dd"};
        if (isOneOf(name, items) && !open_.empty() && open_.back() == name) closeLast();
        constexpr std::u16string_view empty[] = {u"area",  u"base",   u"br",    u"col",  u"embed",
                                                 u"hr",    u"img",    u"input", u"link", u"meta",
                                                 u"param", u"source", u"track", u"wbr"};
        out_ += tag;
        const bool isDrawn = end > last && text_[end - 1] == u'/';
        if (isOneOf(name, empty) || isDrawn) {
            out_ += u"/>";
            return true;
        }
        out_ += u'>';
        open_.push_back(name);
        if (isOneOf(name, scriptElements) || isOneOf(name, plainElements)) takeContent(name);
        return true;
    }

    void takeContent(const std::u16string& name) {
        const std::size_t start = at_;
        const std::u16string end = u"</" + name;
        while (at_ < text_.size() && !startsWithCaseBlind(text_.part(at_, text_.size()), end)) ++at_;
        const std::u16string_view content = text_.part(start, at_);
        appendEscaped(out_,
                      isOneOf(name, scriptElements) ? std::u16string(content) : withoutReferences(content));
    }

    const MarkedText text_;
    std::size_t at_ = 0;
    std::u16string out_;
    std::vector<std::u16string> open_;
};

}  // namespace

std::u16string pageMarkup(const TextPieces& pieces) {
    return MarkupFilter(MarkedText(pieces)).read();
}

std::u16string labelMarkup(TextPieces pieces) {
    bool isInTag = false;
    for (TextPiece& piece : pieces) {
        if (piece.isData) continue;
        std::u16string text;
        for (std::u16string_view rest = piece.text; !rest.empty();) {
            const char16_t sign = rest.front();
            const bool isDouble = rest.starts_with(u"&&");
            const std::size_t length = isDouble ? 2 : std::max<std::size_t>(referenceLength(rest), 1);
            const bool isKey =
                sign == u'&' && length == 1 && !isInTag && rest.size() > 1 && isLetterOrDigit(rest[1]);
            if (!isKey) text += isDouble ? u"&amp;" : rest.substr(0, length);
            isInTag = sign == u'<' || (isInTag && sign != u'>');
            rest.remove_prefix(length);
        }
        piece.text = std::move(text);
    }
    return pageMarkup(pieces);
}

std::u16string markupAsXml(std::u16string_view text) {
    return XmlMaker(text).make();
}

MarkupAttributes appendedAttributes(const RVInstance& instance, const RVAttribute& appended) {
    MarkupAttributes attributes;
    const MarkedText text(rvExprTextPieces(instance, appended));
    AttributeReader reader(text, u"img", 0, false);  // pictures load more than the other elements
    for (TagAttribute attribute; reader.next(attribute);)
        if (attribute.value && isXmlName(attribute.name))
            attributes.emplace_back(attribute.name, attribute.hasValue ? *attribute.value : attribute.name);
    return attributes;
}

std::u16string pageAddress(const TextPieces& pieces, AddressOf use) {
    constexpr std::u16string_view elements[] = {u"a", u"img", u"script"};
    return valueWithData(elements[static_cast<int>(use)], use == AddressOf::Link ? u"href" : u"src",
                         MarkedText(pieces))
        .value_or(u"");
}

}  // namespace rowvane
