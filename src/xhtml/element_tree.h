#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "html/page/element_writer.h"
#include "xml/markup.h"

namespace rowvane {

// Builds a tree of elements, which can be changed before they are written.
class TreeWriter final : public ElementWriter {
 public:
    // Replaces the contents of an element with what is written until it is closed. The memory of its nodes is
    // reused.
    void rewrite(XmlNode& element) {
        open_.push_back({&element});
        markupIn_ = nullptr;
    }
    // Appends to the contents of an element.
    void addTo(XmlNode& element) {
        open_.push_back({&element, element.attributes.size(), element.children.size()});
    }
    void open(std::u16string_view element) override;
    // Replaces the value if the attribute already exists.
    void attribute(std::u16string_view name, std::u16string_view value) override;
    void text(std::u16string_view) override;
    // XSLT style sheets preserve the line breaks in texts.
    void lines(std::u16string_view text) override { this->text(text); }
    // Adds markup. If it isn't well-formed, it is added as text.
    void markup(std::u16string_view) override;
    void close() override;

    // Returns the element that contains markup from the definition since the last rewrite, or null.
    const XmlNode* markupIn() const { return markupIn_; }

 private:
    struct Open {
        XmlNode* element;
        std::size_t attributes = 0, children = 0;  // number of those that have been written
    };
    XmlNode& nextChild(XmlNode::Kind);

    std::vector<Open> open_;
    const XmlNode* markupIn_ = nullptr;
};

// Sets an attribute, or replaces its value.
void setAttribute(XmlNode& element, std::u16string_view name, std::u16string_view value);
void removeAttribute(XmlNode& element, std::u16string_view name);
// Appends a class to those of the element.
void addClass(XmlNode& element, std::u16string_view name);

// Appends the element as markup that both XML and HTML parsers interpret in the same way.
void appendElement(std::u16string& out, const XmlNode&);

}  // namespace rowvane
