#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "html/page/element_writer.h"
#include "xml/markup.h"

namespace rowvane {

// Writes elements into a tree, where they can still be changed.
class TreeWriter final : public ElementWriter {
 public:
    // What follows goes into this element until it is closed: in place of what it has, whose memory is used
    // again,
    void rewrite(XmlNode& element) {
        open_.push_back({&element});
        markupIn_ = nullptr;
    }
    // or behind that.
    void addTo(XmlNode& element) {
        open_.push_back({&element, element.attributes.size(), element.children.size()});
    }
    void open(std::u16string_view element) override;
    // In place of the value that it had.
    void attribute(std::u16string_view name, std::u16string_view value) override;
    void text(std::u16string_view) override;
    // Style sheets keep the line ends of texts.
    void lines(std::u16string_view text) override { this->text(text); }
    // What is no well-formed markup stays a text.
    void markup(std::u16string_view) override;
    void close() override;

    // The element since the last rewrite that has markup in it, whose elements are the author's; null for
    // none.
    const XmlNode* markupIn() const { return markupIn_; }

 private:
    struct Open {
        XmlNode* element;
        std::size_t attributes = 0, children = 0;  // written by now
    };
    XmlNode& nextChild(XmlNode::Kind);

    std::vector<Open> open_;
    const XmlNode* markupIn_ = nullptr;
};

// In place of the value it had.
void setAttribute(XmlNode& element, std::u16string_view name, std::u16string_view value);
void removeAttribute(XmlNode& element, std::u16string_view name);
// Behind those that it has.
void addClass(XmlNode& element, std::u16string_view name);

// As text that means the same to a reader of XML and to one of HTML.
void appendElement(std::u16string& out, const XmlNode&);

}  // namespace rowvane
