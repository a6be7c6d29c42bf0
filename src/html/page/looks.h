#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "layout/borders.h"
#include "platform/draw/font.h"

namespace rowvane {

// Functions that append declarations for style sheets. Numbers are in pixels.
void appendNumber(std::u16string& out, std::int64_t number);
void appendColor(std::u16string& out, Color color);
// Appends a list of fonts such as "\"Tahoma\", sans-serif".
void appendFontFamily(std::u16string& out, const Font&);
void appendFont(std::u16string& out, const RealFont& font);
// A border in the terms of CSS. Its width is that on a screen at 100%.
struct BorderLook {
    std::u16string_view style;
    int width = 0;
    std::u16string_view shadow = {};
};
BorderLook borderLook(BorderStyle border);
std::u16string borderRule(BorderStyle border, bool isThin);
std::u16string_view alignmentRule(int alignment);

// Creates a class of the style sheet for each different appearance. Elements that look the same share a
// class, also in nested reports. The name of a class is computed from its declarations. So it has the same
// meaning for all reports on a page, and for a page that replaces another one in the browser.
class LookClasses {
 public:
    // Returns the class for these declarations.
    std::u16string_view name(std::u16string_view look);
    // Returns the class for a table, with declarations for its cells.
    std::u16string_view ofTable(std::u16string_view look, std::u16string_view cells);
    const std::u16string& rules() const { return rules_; }

 private:
    struct Class {
        std::u16string_view name;
        bool isNew;
    };
    Class find(std::u16string_view look);

    std::unordered_map<std::u16string, std::u16string> names_;
    std::u16string rules_;
};

}  // namespace rowvane
