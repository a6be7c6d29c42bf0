#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/result.h"
#include "xml/xml_reader.h"

// XML documents as texts and as trees.

namespace rowvane {

struct XmlNode {
    enum class Kind { Element, Text, CData, Instruction, Comment };

    Kind kind = Kind::Element;
    std::u16string name;  // of an element; what an instruction is for
    std::u16string text;  // of everything else
    std::vector<std::pair<std::u16string, std::u16string>> attributes;
    std::vector<XmlNode> children;

    // Null without such an attribute.
    const std::u16string* attribute(std::u16string_view name) const;
    bool hasElements() const;
    // Of all that stands directly in an element, without comments.
    std::u16string content() const;
};

struct XmlDocument {
    bool isDeclared = false;
    std::u16string version, standalone;  // as declared
    std::u16string documentType;         // its name
    std::vector<XmlNode> beside;         // instructions and comments around the root
    XmlNode root;
};

// Reads a well-formed document by the rules of readXml.
Result<XmlDocument> parseXml(std::u16string_view text);

bool isXmlName(std::u16string_view);
// The same name where it is one; otherwise with "_" for what can't stand in a name.
std::u16string xmlNameFor(std::u16string_view);

// Writes a document from its start to its end. Characters that XML can't hold become U+FFFD.
class XmlWriter {
 public:
    enum class Letters { All, Ascii };  // with references for the others, where texts may have them

    // With indentation, each element that holds others has them on lines of their own.
    explicit XmlWriter(bool indents, Letters letters = Letters::All) : indents_(indents), letters_(letters) {}

    void declaration(std::u16string_view version, std::u16string_view encoding,
                     std::u16string_view standalone);
    void documentType(std::u16string_view name, std::u16string_view publicId, std::u16string_view systemId,
                      std::u16string_view subset);
    void open(std::u16string_view name);
    void attribute(std::u16string_view name, std::u16string_view value);  // of the element just opened
    void text(std::u16string_view);
    void cdata(std::u16string_view);
    void instruction(std::u16string_view target, std::u16string_view data);
    void comment(std::u16string_view);
    void close();

    std::u16string take() { return std::move(out_); }
    // Hands the text on in pieces as it grows, so that a long document takes no memory; take() answers the
    // rest.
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
    bool isBegun_ = false;  // a piece was handed on
};

}  // namespace rowvane
