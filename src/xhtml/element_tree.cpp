/*
 * Builds trees of elements, edits their attributes and writes them as markup. TreeWriter
 * overwrites the nodes of an earlier tree in place to reuse their memory: open() starts an
 * element, nextChild() and attribute() count what has been written, and close() cuts off what is
 * left of the old content. Each open() therefore needs its close().
 */
#include "xhtml/element_tree.h"

#include <algorithm>

#include "html/markup.h"
#include "html/markup_filter.h"
#include "platform/text/text.h"

namespace rowvane {

XmlNode& TreeWriter::nextChild(XmlNode::Kind kind) {
    // Only the innermost open element gets children, so the vectors that contain the open elements
    // don't grow and the pointers in open_ stay valid.
    Open& parent = open_.back();
    std::vector<XmlNode>& children = parent.element->children;
    if (parent.children == children.size()) children.emplace_back();
    XmlNode& child = children[parent.children++];
    // A node of the same kind keeps its old contents, which the caller overwrites. Another kind is
    // reset completely.
    if (child.kind != kind) child = {.kind = kind};
    return child;
}

void TreeWriter::open(std::u16string_view element) {
    XmlNode& node = nextChild(XmlNode::Kind::Element);
    node.name = element;
    open_.push_back({&node});
}

void TreeWriter::attribute(std::u16string_view name, std::u16string_view value) {
    Open& element = open_.back();
    auto& attributes = element.element->attributes;
    // Only attributes written since open() are searched; those behind them are leftovers. A
    // repeated name replaces the earlier value and keeps its position.
    std::size_t at = 0;
    while (at < element.attributes && attributes[at].first != name) ++at;
    if (at == attributes.size()) attributes.emplace_back();
    if (at == element.attributes) attributes[element.attributes++].first = name;
    attributes[at].second = value;
}

void TreeWriter::text(std::u16string_view text) {
    if (!text.empty()) nextChild(XmlNode::Kind::Text).text = text;
}

void TreeWriter::markup(std::u16string_view text) {
    // The x element provides the single root that XML requires. Markup that can't be parsed even
    // so is added as plain text.
    Result<XmlDocument> read = parseXml(u"<x>" + markupAsXml(text) + u"</x>");
    if (!read) return this->text(text);
    markupIn_ = open_.back().element;
    for (XmlNode& node : read->root.children) nextChild(node.kind) = std::move(node);
}

void TreeWriter::close() {
    const Open& element = open_.back();
    // Without this, attributes and children of the previous contents would reappear.
    element.element->attributes.resize(element.attributes);
    element.element->children.resize(element.children);
    open_.pop_back();
}

void setAttribute(XmlNode& element, std::u16string_view name, std::u16string_view value) {
    for (auto& [known, text] : element.attributes)
        if (known == name) {
            text = value;
            return;
        }
    element.attributes.emplace_back(name, value);
}

void addClass(XmlNode& element, std::u16string_view name) {
    const std::u16string* known = element.attribute(u"class");
    setAttribute(element, u"class", known ? *known + u" " + std::u16string(name) : std::u16string(name));
}

void removeAttribute(XmlNode& element, std::u16string_view name) {
    std::erase_if(element.attributes, [name](const auto& attribute) { return attribute.first == name; });
}

void appendElement(std::u16string& out, const XmlNode& node) {
    if (node.kind != XmlNode::Kind::Element) {
        // CDATA sections become escaped text, while comments and instructions are dropped.
        if (node.kind == XmlNode::Kind::Text || node.kind == XmlNode::Kind::CData)
            appendEscaped(out, node.text);
        return;
    }
    out.append(u"<").append(node.name);
    for (const auto& [name, value] : node.attributes) appendAttribute(out, name, value);
    constexpr std::u16string_view withoutContent[] = {u"br", u"hr", u"img", u"input", u"link"};
    // Elements without content are closed at once. Others get an end tag even if they are empty,
    // because HTML would take a self-closed div as an open one.
    if (std::ranges::find(withoutContent, node.name) != std::end(withoutContent)) {
        out += u" />";
        return;
    }
    out += u'>';
    for (const XmlNode& child : node.children) appendElement(out, child);
    out.append(u"</").append(node.name).append(u">");
}

}  // namespace rowvane
