#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/result.h"
#include "xml/xml_reader.h"

// XML documents as strings and as trees.

namespace rowvane {

struct XmlNode {
    enum class Kind { Element, Text, CData, Instruction, Comment };

    Kind kind = Kind::Element;
    std::u16string name;  // the name of an element, or the target of an instruction
    std::u16string text;  // the content of all other nodes
    std::vector<std::pair<std::u16string, std::u16string>> attributes;
    std::vector<XmlNode> children;

    // Returns null if the attribute doesn't exist.
    const std::u16string* attribute(std::u16string_view name) const;
    bool hasElements() const;
    // Returns the text that is directly in the element, without comments.
    std::u16string content() const;
};

struct XmlDocument {
    bool isDeclared = false;
    std::u16string version, standalone;  // as declared
    std::u16string documentType;         // its name
    std::vector<XmlNode> beside;         // instructions and comments before and after the root
    XmlNode root;
};

// Parses a well-formed document, with the restrictions of readXml.
Result<XmlDocument> parseXml(std::u16string_view text);

bool isXmlName(std::u16string_view);
// Returns a valid name. Replaces characters that aren't allowed by "_".
std::u16string xmlNameFor(std::u16string_view);

// Writes a document. Replaces characters that XML doesn't allow by U+FFFD.
class XmlWriter {
 public:
    // Ascii writes references for other characters, if the context allows them.
    enum class Letters { All, Ascii };

    // If `indents` is set, each child element begins on its own line.
    explicit XmlWriter(bool indents, Letters letters = Letters::All) : indents_(indents), letters_(letters) {}

    void declaration(std::u16string_view version, std::u16string_view encoding,
                     std::u16string_view standalone);
    void documentType(std::u16string_view name, std::u16string_view publicId, std::u16string_view systemId,
                      std::u16string_view subset);
    void open(std::u16string_view name);
    // Adds an attribute to the element that was opened last.
    void attribute(std::u16string_view name, std::u16string_view value);
    void text(std::u16string_view);
    void cdata(std::u16string_view);
    void instruction(std::u16string_view target, std::u16string_view data);
    void comment(std::u16string_view);
    void close();

    std::u16string take() { return std::move(out_); }
    // Passes the text to `reader` in parts, so that a long document needs little memory. take() then returns
    // the rest.
    void handOnTo(std::function<void(std::u16string_view)> reader) { reader_ = std::move(reader); }

 private:
    struct Open {
        std::u16string name;
        bool hasText = false, hasElements = false;
    };

    void endTag();
    void newLine();
    void escape(std::u16string_view, bool inAttribute);

    const bool indents_;
    const Letters letters_;
    bool inTag_ = false;
    std::vector<Open> open_;
    std::u16string out_;
    std::function<void(std::u16string_view)> reader_;
    bool isBegun_ = false;  // whether `reader` has received a part
};

}  // namespace rowvane
