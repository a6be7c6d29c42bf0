#include "xhtml/element_tree.h"

#include <algorithm>

#include "html/markup.h"
#include "platform/text/text.h"

namespace rowvane {

void TreeWriter::open(std::u16string_view element) {
    open_.push_back(&open_.back()->children.emplace_back());
    open_.back()->name = element;
    open_.back()->attributes.reserve(8);  // as many as fields have
}

void TreeWriter::attribute(std::u16string_view name, std::u16string_view value) {
    open_.back()->attributes.emplace_back(name, value);
}

void TreeWriter::text(std::u16string_view text) {
    if (!text.empty())
        open_.back()->children.push_back({.kind = XmlNode::Kind::Text, .text = std::u16string(text)});
}

void TreeWriter::markup(std::u16string_view text) {
    Result<XmlDocument> read = parseXml(u"<x>" + std::u16string(text) + u"</x>");
    if (!read) return this->text(text);
    for (XmlNode& node : read->root.children) open_.back()->children.push_back(std::move(node));
}

void setAttribute(XmlNode& element, std::u16string_view name, std::u16string_view value) {
    for (auto& [known, text] : element.attributes)
        if (known == name) {
            text = value;
            return;
        }
    element.attributes.emplace_back(name, value);
}

void removeAttribute(XmlNode& element, std::u16string_view name) {
    std::erase_if(element.attributes, [name](const auto& attribute) { return attribute.first == name; });
}

void appendAttribute(std::u16string& out, std::u16string_view name, std::u16string_view value) {
    out.append(u" ").append(name).append(u"=\"");
    for (std::size_t end; (end = value.find_first_of(u"\t\n\r")) != value.npos; value.remove_prefix(end + 1)) {
        appendEscaped(out, value.substr(0, end));
        out.append(value[end] == u'\t' ? u"&#9;" : value[end] == u'\n' ? u"&#10;" : u"&#13;");
    }
    appendEscaped(out, value);
    out += u'"';
}

void appendElement(std::u16string& out, const XmlNode& node) {
    if (node.kind != XmlNode::Kind::Element) {
        if (node.kind == XmlNode::Kind::Text || node.kind == XmlNode::Kind::CData)
            appendEscaped(out, node.text);
        return;
    }
    out.append(u"<").append(node.name);
    for (const auto& [name, value] : node.attributes) appendAttribute(out, name, value);
    constexpr std::u16string_view withoutContent[] = {u"br", u"hr", u"img", u"input", u"link"};
    if (std::ranges::find(withoutContent, node.name) != std::end(withoutContent)) {
        out += u" />";
        return;
    }
    out += u'>';
    for (const XmlNode& child : node.children) appendElement(out, child);
    out.append(u"</").append(node.name).append(u">");
}

}  // namespace rowvane
