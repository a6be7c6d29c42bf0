#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "layout/borders.h"
#include "platform/draw/font.h"

namespace rowvane {

// Declarations of style sheets. Numbers are pixels.
void appendNumber(std::u16string& out, std::int64_t number);
void appendColor(std::u16string& out, Color color);
// "\"Tahoma\", sans-serif".
void appendFontFamily(std::u16string& out, const Font&);
void appendFont(std::u16string& out, const RealFont& font);
// As thick as on an unzoomed screen; an underline stands only below.
struct BorderLook {
    std::u16string_view style;
    int width = 0;
    std::u16string_view shadow = {};
};
BorderLook borderLook(BorderStyle border);
std::u16string borderRule(BorderStyle border, bool isThin);
std::u16string_view alignmentRule(int alignment);

// Elements that look the same share a class, also those of reports inside others. Its name comes from the
// look, so that it means the same for all reports on a page, and for a page that takes the place of another.
class LookClasses {
 public:
    // The class for these declarations.
    std::u16string_view name(std::u16string_view look);
    // The class of a table, with declarations for its cells.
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
