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

// A text that knows of each sign whether it is data.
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
    // Where signs of the other kind begin, at most `end`.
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

// --- What data may be

// As browsers read it, who pass over blanks and control signs; empty without one.
std::u16string schemeOf(std::u16string_view address) {
    constexpr std::size_t longest = std::u16string_view(u"javascript").size();  // of those that matter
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

// What an address in an attribute brings.
AddressOf useOf(std::u16string_view element, std::u16string_view name) {
    constexpr std::u16string_view code[] = {u"script", u"link", u"base"},
                                  pictures[] = {u"img", u"input", u"source"};
    if (isOneOf(element, code)) return AddressOf::Code;
    const bool isPicture = name == u"background" || name == u"poster" ||
                           ((name == u"src" || name == u"srcset") && isOneOf(element, pictures));
    return isPicture ? AddressOf::Picture : AddressOf::Link;
}

// Whether all quotes and brackets in a style end there.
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

// "color:red;border:1px solid", without anything that fetches a file or leaves its place.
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

// Data in a style sheet or in the "style" of an element: whole declarations where one begins, elsewhere a
// part of one, which can't end what is around it.
void appendToStyle(std::u16string& out, std::u16string_view data) {
    const std::size_t last = out.find_last_not_of(u" \t\r\n");
    if (last == out.npos || out[last] == u';' || out[last] == u'{') return void(out += harmlessStyle(data));
    const bool isWhole = data.find_first_of(u"'\"") == data.npos && isClosed(data);
    appendCssText(out, data, isWhole ? u";:{}[]\"'\\*@=" : u";:{}[]\"'\\*@=()");
}

// What an attribute may say that comes from data; nothing for one that must not be there.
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

// Whose address in a value runs something. Browsers read many attributes as lists of addresses, or as texts
// with some in them, so that one may begin at each word.
enum class RunBy : std::uint8_t { Nobody, Author, Data };
RunBy runsSomething(const MarkedText& value, AddressOf use, bool isOneAddress) {
    RunBy result = RunBy::Nobody;
    const std::size_t last = isOneAddress ? std::min<std::size_t>(value.size(), 1) : value.size();
    for (std::size_t start = 0; start < last; ++start) {
        if (start > 0 && (value[start] <= u' ' || isLetterOrDigit(value[start - 1]))) continue;
        const std::u16string_view address = value.part(start, value.size());
        if (mayLeadTo(address, use)) continue;
        if (value.hasData(start, start + address.find(u':') + 1)) return RunBy::Data;
        result = RunBy::Author;
    }
    return result;
}

// The value that the author gave an attribute, with data in its place; `value` has no escapes.
std::optional<std::u16string> valueWithData(std::u16string_view element, std::u16string_view name,
                                            const MarkedText& value) {
    // Whatever isn't known here may hold addresses.
    constexpr std::u16string_view texts[] = {u"title", u"alt",   u"value", u"placeholder",
                                             u"label", u"class", u"id",    u"name"},
                                  addresses[] = {u"href", u"src",    u"action", u"formaction", u"xlink:href",
                                                 u"data", u"poster", u"cite",   u"background", u"longdesc"};
    const AddressOf use = useOf(element, name);
    const bool isText = isOneOf(name, texts) || name.starts_with(u"data-") || name.starts_with(u"aria-");
    const bool isStyle = name == u"style";  // which runs nothing
    bool isScript = name.starts_with(u"on") || name == u"srcdoc";
    if (!isText && !isStyle && !isScript) {
        const RunBy runBy = runsSomething(value, use, isOneOf(name, addresses));
        if (runBy == RunBy::Data) return std::nullopt;
        isScript = runBy == RunBy::Author;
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
    std::optional<std::u16string> value;  // without escapes; none: it isn't written
    bool hasValue = false;
    bool isWritten = true;  // by the author, with no data in it
};

// Reads the attributes of a tag up to the sign that ends it. Only the author's signs end what the author
// began.
class AttributeReader {
 public:
    AttributeReader(const MarkedText& text, std::u16string_view element, std::size_t at, bool isDataTag)
        : text_(text), element_(element), at_(at), isDataTag_(isDataTag) {}

    std::size_t at() const { return at_; }

    // False at the end.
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
        attribute.isWritten = !text_.hasData(attribute.start, attribute.end);
        return true;
    }

 private:
    bool endsTag(std::size_t at) const { return text_[at] == u'>' && text_.isData(at) == isDataTag_; }
    bool isBlank(std::size_t at) const { return isSpace(text_[at]); }
    bool isOneOfSigns(std::size_t at, std::u16string_view signs) const {
        return signs.find(text_[at]) != signs.npos;
    }
    // Signs that begin no name.
    bool isStray(std::size_t at) const { return isOneOfSigns(at, u"=>\"'<"); }

    // Only what the author wrote has any.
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
                // What data opened ends with it.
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

// "<!-- … -->", "<!doctype …>", and what browsers take for such a thing.
bool isComment(const MarkedText& text, std::size_t at) {
    const char16_t next = text[at + 1];
    return next == u'!' || next == u'?' || (next == u'/' && !beginsName(text[at + 2]));
}

// What data may open.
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
            // What the author began and data would go on with is no tag.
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

    // Text between tags.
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
            if (!isData && attribute.isWritten)
                attributes.append(u" ").append(text_.part(attribute.start, attribute.end));
            else if (attribute.value)
                appendAttribute(attributes, attribute.name, *attribute.value);
        // What the author leaves open may end in another object.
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
        if (!isEnd && isOneOf(name, scriptElements)) takeCode(name);  // drawings have it in their titles, too
        return true;
    }

    // Elsewhere a row or a cell would end the one in which the object stands.
    bool takesRows() const { return isInTable_ || std::ranges::find(open_, u"table") != open_.end(); }

    // All elements that data opens are closed, and only those.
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
        takeWritten(end, [this](std::u16string_view data) { appendEscaped(out_, data); });
        const std::size_t after = std::min(at_ + end.size(), text_.size());
        out_ += text_.part(std::exchange(at_, after), after);
        return true;
    }

    void takeCode(const std::u16string& name) {
        takeWritten(u"</" + name, [this, isStyle = name == u"style"](std::u16string_view data) {
            isStyle ? appendToStyle(out_, data) : appendScriptValue(out_, data);
        });
    }

    // Up to a text of the author.
    template <typename Append>
    void takeWritten(std::u16string_view end, const Append& appendData) {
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
    std::size_t openUntil_ = 0;         // where data ends in which a tag is left open: it has no more of them
    bool isInTable_ = false;            // the author, between cells
    std::u16string textOnly_;           // the element of the author in which browsers see no others
};

// --- Markup for readers of XML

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
        // Drawings have names in which the case counts.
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
        // The next item of a list ends the one before.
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
    AttributeReader reader(text, u"img", 0, false);  // none of our elements loads more than pictures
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
