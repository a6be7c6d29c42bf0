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

// A page of a report that the host program has changed. All pages of the report adopt these changes. An
// element belongs to an object if it has its name, such as "name", or "razIV_name" as written by
// buildXhtmlTemplate.
class RVXHTMLTemplateParser {
 public:
    // Returns null if the report has no template, or an invalid one.
    static std::unique_ptr<RVXHTMLTemplateParser> of(RVInstance&);
    // Returns why the template of the report is invalid, or an empty string.
    static std::u16string problem(RVInstance&);

    // Returns the name of the control for which the template was made. The form of the page is named after
    // it.
    const std::u16string& GetTemplateControlName() const { return controlName_; }
    // Replaces declarations of an object with those of the template.
    void changeLook(std::u16string_view object, Declarations& look, Declarations& place) const;
    // Returns whether the template specifies an id or class for the object, to which a style sheet of the
    // host program refers.
    bool GivesIdentity(std::u16string_view object) const;
    // Changes the attributes and the type of the input fields of an object to those of the template.
    void ApplyTemplate(std::u16string_view object, std::span<XmlNode> elements) const;

 private:
    struct Control {
        const XmlNode* element = nullptr;
        const XmlNode* around = nullptr;
        const XmlNode* group = nullptr;  // the element that contains all buttons of one field
    };
    // The attribute by which an element is found.
    enum Identity : std::uint8_t { Any, Name, Source, Class };

    RVXHTMLTemplateParser(XmlDocument document, std::u16string controlName);
    void index(const XmlNode&, const XmlNode* around, const XmlNode* group);
    const Control* FindElement(Identity, std::u16string_view object) const;
    bool isGeneratedName(std::u16string_view text, std::u16string_view object) const;
    // Applies the template to an element and its children. Returns true if this has also changed the elements
    // next to it.
    bool apply(std::u16string& object, XmlNode&, XmlNode* around, XmlNode* group) const;
    bool MergeControl(std::u16string_view object, const Control&, XmlNode&, XmlNode* around,
                      XmlNode* group) const;
    void copyAttributes(std::u16string_view object, const XmlNode& from, XmlNode& to) const;

    const XmlDocument document_;
    const std::u16string controlName_;
    std::array<std::unordered_map<std::u16string, Control>, 4> controls_;
};

}  // namespace rowvane
