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
    explicit TreeWriter(XmlNode& root) { open_.push_back(&root); }

    void open(std::u16string_view element) override;
    void attribute(std::u16string_view name, std::u16string_view value) override;
    void text(std::u16string_view) override;
    // Style sheets keep the line ends of texts.
    void lines(std::u16string_view text) override { this->text(text); }
    // What is no well-formed markup stays a text.
    void markup(std::u16string_view) override;
    void close() override { open_.pop_back(); }

 private:
    std::vector<XmlNode*> open_;
};

// In place of the value it had.
void setAttribute(XmlNode& element, std::u16string_view name, std::u16string_view value);
void removeAttribute(XmlNode& element, std::u16string_view name);

// As text that means the same to a reader of XML and to one of HTML. Line ends in attributes would become blanks.
void appendAttribute(std::u16string& out, std::u16string_view name, std::u16string_view value);
void appendElement(std::u16string& out, const XmlNode&);

}  // namespace rowvane
