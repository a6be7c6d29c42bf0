#include "html/page/element_writer.h"

#include <algorithm>

#include "html/markup.h"
#include "html/page/looks.h"

namespace rowvane {

void ElementWriter::number(std::u16string_view name, std::int64_t value) {
    std::u16string text;
    appendNumber(text, value);
    attribute(name, text);
}

void ElementWriter::lines(std::u16string_view text) {
    for (std::size_t end; (end = text.find_first_of(u"\r\n")) != text.npos;) {
        this->text(text.substr(0, end));
        empty(u"br");
        text.remove_prefix(text.substr(end).starts_with(u"\r\n") ? end + 2 : end + 1);
    }
    this->text(text);
}

void HtmlWriter::endTag() {
    if (inTag_) out_ += u'>';
    inTag_ = false;
}

void HtmlWriter::open(std::u16string_view element) {
    endTag();
    out_.append(u"<").append(element);
    open_.push_back(element);
    inTag_ = true;
}

void HtmlWriter::attribute(std::u16string_view name, std::u16string_view value) {
    appendEscaped(out_.append(u" ").append(name).append(u"=\""), value);
    out_ += u'"';
}

void HtmlWriter::text(std::u16string_view text) {
    // Browsers ignore a line end at the beginning of this element, so write another one.
    const bool losesLine = inTag_ && open_.back() == u"textarea" && text.starts_with(u'\n');
    endTag();
    if (losesLine) out_ += u'\n';
    appendEscaped(out_, text);
}

void HtmlWriter::markup(std::u16string_view text) {
    endTag();
    out_ += text;
}

void HtmlWriter::close() {
    constexpr std::u16string_view withoutEnd[] = {u"br", u"hr", u"img", u"input"};
    const bool hasEnd = std::ranges::find(withoutEnd, open_.back()) == std::end(withoutEnd);
    if (!hasEnd && endsAll_) out_ += u" /";
    endTag();
    if (hasEnd) out_.append(u"</").append(open_.back()).append(u">");
    open_.pop_back();
}

}  // namespace rowvane
