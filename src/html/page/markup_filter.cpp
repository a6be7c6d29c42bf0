#include "html/page/markup_filter.h"

#include <algorithm>
#include <limits>
#include <unordered_map>
#include <vector>

#include "core/expression.h"
#include "html/markup.h"
#include "html/page/element_writer.h"
#include "platform/text/text.h"
#include "xml/markup.h"

namespace rowvane {

namespace {

struct MarkupAttribute {
    std::u16string name, value;
};

// The letters, digits and hyphens at the start, as elements and characters have them.
std::u16string_view takeName(std::u16string_view& text) {
    std::size_t length = 0;
    while (length < text.size() && text[length] < 0x80 &&
           (isLetterOrDigit(text[length]) || text[length] == u'-'))
        ++length;
    const std::u16string_view name = text.substr(0, length);
    text.remove_prefix(length);
    return name;
}

void skipBlanks(std::u16string_view& text) {
    while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
}

// Up to a sign that ends one. What isn't a name, or would need a namespace, is passed over by whoever writes
// it.
std::u16string_view takeAttributeName(std::u16string_view& text) {
    const std::u16string_view name = text.substr(0, text.find_first_of(u" \t\r\n=<>/"));
    text.remove_prefix(name.size());
    return name;
}

// The attributes up to the first sign that belongs to none.
std::vector<MarkupAttribute> takeAttributes(std::u16string_view& text,
                                            std::size_t most = std::numeric_limits<std::size_t>::max()) {
    std::vector<MarkupAttribute> attributes;
    while (attributes.size() < most) {
        skipBlanks(text);
        const std::u16string_view name = takeAttributeName(text);
        if (name.empty()) break;
        MarkupAttribute attribute{toLower(name), {}};
        skipBlanks(text);
        if (text.starts_with(u'=')) {
            text.remove_prefix(1);
            skipBlanks(text);
            const char16_t quote = text.empty() ? u'\0' : text.front();
            std::size_t end;
            if (quote == u'"' || quote == u'\'') {
                text.remove_prefix(1);
                end = std::min(text.find(quote), text.size());
                attribute.value = text.substr(0, end);
                end = std::min(end + 1, text.size());
            } else {
                end = std::min(text.find_first_of(u" \t\r\n>"), text.size());
                attribute.value = text.substr(0, end);
            }
            text.remove_prefix(end);
        } else {
            attribute.value = attribute.name;
        }
        attributes.push_back(std::move(attribute));
    }
    return attributes;
}

bool isHarmless(const MarkupAttribute& attribute) {
    constexpr std::u16string_view known[] = {u"title", u"lang", u"dir", u"class"};
    if (attribute.name == u"href") return isSafeAddress(attribute.value);
    return std::ranges::find(known, attribute.name) != std::end(known);
}

class MarkupFilter {
 public:
    explicit MarkupFilter(std::u16string_view text) : text_(text) {}

    std::u16string read() {
        while (!text_.empty()) {
            const std::size_t end = std::min(text_.find_first_of(u"<&"), text_.size());
            appendEscapedLines(out_, text_.substr(0, end));
            text_.remove_prefix(end);
            if (text_.empty() || takeTag() || takeEntity()) continue;
            appendEscaped(out_, text_.substr(0, 1));
            text_.remove_prefix(1);
        }
        while (!open_.empty()) closeLast();
        return std::move(out_);
    }

 private:
    void closeLast() {
        out_.append(u"</").append(open_.back()).append(u">");
        --openCounts_[open_.back()];
        open_.pop_back();
    }

    bool takeTag() {
        constexpr std::u16string_view known[] = {u"a",      u"b",   u"code", u"em", u"i",     u"li",
                                                 u"ol",     u"p",   u"pre",  u"s",  u"small", u"span",
                                                 u"strong", u"sub", u"sup",  u"u",  u"ul"};
        std::u16string_view rest = text_;
        if (!rest.starts_with(u'<')) return false;
        rest.remove_prefix(1);
        const bool ends = rest.starts_with(u'/');
        if (ends) rest.remove_prefix(1);
        const std::u16string name = toLower(takeName(rest));
        const bool isBreak = name == u"br";
        if (!isBreak && std::ranges::find(known, name) == std::end(known)) return false;
        // Each of many tags without an end would otherwise be read to the end of the text.
        constexpr std::size_t mostAttributes = 50;
        const std::vector<MarkupAttribute> attributes = takeAttributes(rest, mostAttributes);
        if (isBreak && rest.starts_with(u'/')) rest.remove_prefix(1);
        if (!rest.starts_with(u'>')) return false;
        text_ = rest.substr(1);
        if (isBreak) {
            out_ += u"<br>";
        } else if (!ends) {
            out_.append(u"<").append(name);
            for (const MarkupAttribute& attribute : attributes) {
                if (!isHarmless(attribute)) continue;
                appendEscaped(out_.append(u" ").append(attribute.name).append(u"=\""), attribute.value);
                out_ += u'"';
            }
            out_ += u'>';
            open_.push_back(name);
            ++openCounts_[name];
        } else if (openCounts_[name] > 0) {
            while (open_.back() != name) closeLast();
            closeLast();
        }
        return true;
    }

    // "&amp;", "&#65;"
    bool takeEntity() {
        if (!text_.starts_with(u'&')) return false;
        std::u16string_view rest = text_.substr(1);
        if (rest.starts_with(u'#')) rest.remove_prefix(1);
        if (takeName(rest).empty() || !rest.starts_with(u';')) return false;
        const std::size_t length = text_.size() - rest.size() + 1;
        out_ += text_.substr(0, length);
        text_.remove_prefix(length);
        return true;
    }

    std::u16string_view text_;
    std::u16string out_;
    std::vector<std::u16string> open_;
    std::unordered_map<std::u16string, int> openCounts_;
};

}  // namespace

std::u16string harmlessMarkup(std::u16string_view text) {
    return MarkupFilter(text).read();
}

std::u16string markupAsXml(std::u16string_view text) {
    constexpr std::u16string_view lineBreak = u"<br>", known[] = {u"amp", u"lt", u"gt", u"quot", u"apos"};
    std::u16string result;
    for (std::size_t end; (end = text.find_first_of(u"<&")) != text.npos;) {
        result += text.substr(0, end);
        text.remove_prefix(end);
        if (text.starts_with(lineBreak)) {
            result += u"<br/>";
            text.remove_prefix(lineBreak.size());
            continue;
        }
        std::u16string_view rest = text.substr(1);
        const std::u16string_view name = text.starts_with(u'&') ? takeName(rest) : std::u16string_view();
        const bool isOfHtml =
            rest.starts_with(u';') && !name.empty() && std::ranges::find(known, name) == std::end(known);
        if (isOfHtml) {
            if (const char16_t character = htmlCharacter(name))
                result += character;
            else
                result.append(u"&amp;").append(name).append(u";");
            text = rest.substr(1);
        } else {
            result += text.front();
            text.remove_prefix(1);
        }
    }
    return result.append(text);
}

void writeAppendedAttributes(ElementWriter& out, const RVInstance& instance, const RVAttribute& appended) {
    if (!appended) return;
    const std::u16string text = rvExprEvalStringAttr(instance, appended);
    std::u16string_view rest = text;
    for (const MarkupAttribute& attribute : takeAttributes(rest))
        if (isXmlName(attribute.name) && (appended->isLiteral() || isHarmless(attribute)))
            out.attribute(attribute.name, attribute.value);
}

}  // namespace rowvane
