#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "xml/markup.h"

namespace rowvane {

class Declarations;
class RVInstance;

// A page of a report that a program has changed, and whose changes all its pages take over. An element stands
// for an object when it is called like it: "name", or "razIV_name" as buildXhtmlTemplate writes it.
class RVXHTMLTemplateParser {
 public:
    // None for a report that uses no template, or one that can't be read.
    static std::unique_ptr<RVXHTMLTemplateParser> of(RVInstance&);
    // Why the template of the report can't be read; empty when it can.
    static std::u16string problem(RVInstance&);

    // For which the template was made: the form of the page is called by it.
    const std::u16string& GetTemplateControlName() const { return controlName_; }
    // What the template says of the look of an object, in place of what the definition says.
    void changeLook(std::u16string_view object, Declarations& look, Declarations& place) const;
    // Whether the element has a name of its own there, by which a style sheet of the program finds it.
    bool GivesIdentity(std::u16string_view object) const;
    // Gives the elements of an object the attributes and the kind of input that they have in the template.
    void ApplyTemplate(std::u16string_view object, std::span<XmlNode> elements) const;

 private:
    struct Control {
        const XmlNode* element = nullptr;
        const XmlNode* around = nullptr;
        const XmlNode* group = nullptr;  // the element around all buttons of one field
    };
    // By what an element is found.
    enum Identity : std::uint8_t { Any, Name, Source, Class };

    RVXHTMLTemplateParser(XmlDocument document, std::u16string controlName);
    void index(const XmlNode&, const XmlNode* around, const XmlNode* group);
    const Control* FindElement(Identity, std::u16string_view object) const;
    bool isOurs(std::u16string_view text, std::u16string_view object) const;
    // Whether the elements beside this one had their part in it.
    bool apply(std::u16string& object, XmlNode&, XmlNode* around, XmlNode* group) const;
    bool MergeControl(std::u16string_view object, const Control&, XmlNode&, XmlNode* around,
                      XmlNode* group) const;
    void copyAttributes(std::u16string_view object, const XmlNode& from, XmlNode& to) const;

    const XmlDocument document_;
    const std::u16string controlName_;
    std::array<std::unordered_map<std::u16string, Control>, 4> controls_;
};

}  // namespace rowvane
