#include "html/page/looks.h"

#include <charconv>
#include <functional>

#include "html/markup.h"

namespace rowvane {

void appendNumber(std::u16string& out, std::int64_t number) {
    char16_t digits[20];
    char16_t* end = std::end(digits);
    char16_t* start = end;
    auto rest = number < 0 ? 0 - static_cast<std::uint64_t>(number) : static_cast<std::uint64_t>(number);
    do *--start = static_cast<char16_t>(u'0' + rest % 10);
    while ((rest /= 10) != 0);
    if (number < 0) out += u'-';
    out.append(start, end);
}

void appendColor(std::u16string& out, Color color) {
    constexpr std::u16string_view digits = u"0123456789abcdef";
    out += u'#';
    for (int shift : {4, 0, 12, 8, 20, 16}) out += digits[color >> shift & 15];
}

// Appends the face, followed by its generic family, which browsers use if the face isn't installed.
void appendFontFamily(std::u16string& out, const Font& font) {
    if (!font.face.empty()) {
        appendCssText(out += u'"', font.face, u"\"\\;");
        out += u"\", ";
    }
    constexpr int fixedPitch = 1;
    constexpr std::u16string_view kinds[] = {u"sans-serif", u"serif",   u"sans-serif",
                                             u"serif",      u"cursive", u"fantasy"};
    const std::size_t kind = font.pitchAndFamily >> 4;
    const bool isFixed = (font.pitchAndFamily & 3) == fixedPitch;
    out += isFixed ? u"monospace" : kinds[kind < std::size(kinds) ? kind : 0];
}

void appendFont(std::u16string& out, const RealFont& font) {
    const Font& wanted = font.description();
    out += u"font:";
    if (wanted.italic) out += u"italic ";
    if (wanted.weight > 500) out += u"bold ";
    appendNumber(out, font.em());
    out += u"px ";
    appendFontFamily(out, wanted);
    if (wanted.underline || wanted.strikeOut) {
        out += u";text-decoration:";
        if (wanted.underline) out += u"underline";
        if (wanted.strikeOut) out += wanted.underline ? u" line-through" : u"line-through";
    }
}

BorderLook borderLook(BorderStyle border) {
    switch (border) {
        case BorderStyle::None:
            return {u"none"};
        case BorderStyle::ShadowBox:
            return {.style = u"solid", .width = 1, .shadow = u"3px 3px #808080"};
        case BorderStyle::Resize:
            return {u"outset", 4};
        case BorderStyle::Lowered:
        case BorderStyle::ButtonDown:
            return {u"inset", 2};
        case BorderStyle::Raised:
        case BorderStyle::ButtonUp:
            return {u"outset", 2};
        default:
            return {u"solid", 1};
    }
}

std::u16string borderRule(BorderStyle border, bool isThin) {
    BorderLook look = borderLook(border);
    if (look.width == 0) return {};
    if (isThin) look.width = 1;
    std::u16string rule = border == BorderStyle::Underline ? u";border-bottom:" : u";border:";
    appendNumber(rule, look.width);
    rule.append(u"px ").append(look.style);
    if (!look.shadow.empty()) rule.append(u";box-shadow:").append(look.shadow);
    return rule;
}

std::u16string_view alignmentRule(int alignment) {
    constexpr std::u16string_view rules[] = {u"", u";text-align:right", u";text-align:center",
                                             u";text-align:justify"};
    return rules[alignment & 3];
}

LookClasses::Class LookClasses::find(std::u16string_view look) {
    auto [entry, isNew] = names_.try_emplace(std::u16string(look));
    if (isNew) {
        char digits[16];
        const std::uint64_t hash = std::hash<std::u16string_view>()(look);
        entry->second.assign(1, u'c').append(digits,
                                             std::to_chars(digits, std::end(digits), hash >> 16, 36).ptr);
    }
    return {entry->second, isNew};
}

std::u16string_view LookClasses::name(std::u16string_view look) {
    const auto [name, isNew] = find(look);
    if (isNew) rules_.append(u".rv .").append(name).append(u"{").append(look).append(u"}\n");
    return name;
}

std::u16string_view LookClasses::ofTable(std::u16string_view look, std::u16string_view cells) {
    const auto [name, isNew] = find(std::u16string(look).append(u"}").append(cells));
    if (isNew) {
        rules_.append(u".").append(name).append(u"{").append(look).append(u"}\n.").append(name).append(
            u" td,.");
        rules_.append(name).append(u" th{").append(cells).append(u"}\n");
    }
    return name;
}

}  // namespace rowvane
