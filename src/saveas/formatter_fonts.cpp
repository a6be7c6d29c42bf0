#include "saveas/formatter_fonts.h"

#include <hb-ot.h>

#include <algorithm>
#include <cctype>
#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/draw/font.h"
#include "platform/draw/typeface.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// The document uses this font family for characters that the built-in fonts of formatters don't contain.
constexpr std::u16string_view otherFamily = u"font-family=\"Cyberbit";

// Returns the fonts that contain these characters. The font for most of them is first.
std::vector<const Typeface*> otherFonts(std::u16string_view document) {
    constexpr int western = 1252;
    const std::shared_ptr<const RealFont> font = shrFontCreate({.height = -12, .face = u"Arial"});
    std::map<const Typeface*, int> letters;
    for (std::size_t at = 0; at < document.size();) {
        const Character next = characterAt(document, at);
        if (next.code > 0x7F && !CodePage::of(western).encode(document.substr(at, next.length)))
            ++letters[font->fallbackFor(next.code).typeface()];
        at += next.length;
    }
    letters.erase(nullptr);
    std::vector<const Typeface*> fonts;
    for (const auto& [typeface, count] : letters) fonts.push_back(typeface);
    std::ranges::sort(fonts, [&](auto* one, auto* other) { return letters[one] > letters[other]; });
    return fonts;
}

std::string otherName(std::size_t number) {
    return number == 0 ? "Cyberbit" : "Cyberbit" + std::to_string(number + 1);
}

// Adds the names of all fonts to each list of fonts. The formatter uses the first one that contains the
// characters of a word.
void nameAll(std::u16string& document, std::size_t fonts) {
    std::string more;
    for (std::size_t number = 1; number < fonts; ++number) more += "," + otherName(number);
    const std::u16string rest = fromUtf8(more);
    if (rest.empty()) return;
    for (std::size_t at = 0; (at = document.find(otherFamily, at)) != document.npos; at += rest.size())
        document.insert(at += otherFamily.size(), rest);
}

std::string configuration(const std::vector<const Typeface*>& fonts) {
    std::string text =
        "<?xml version=\"1.0\"?>\n<fop version=\"1.0\"><renderers><renderer mime=\"application/pdf\"><fonts>";
    for (std::size_t number = 0; number < fonts.size(); ++number) {
        const Typeface& typeface = *fonts[number];
        text += "<font embed-url=\"" + toUtf8(fileAddress(typeface.file().path)) + "\"";
        if (typeface.file().path.ends_with(".ttc")) {
            char name[128] = {};
            unsigned size = sizeof name;
            hb_ot_name_get_utf8(typeface.face(), HB_OT_NAME_ID_FULL_NAME, HB_LANGUAGE_INVALID, &size, name);
            text += " sub-font=\"" + std::string(name) + "\"";
        }
        text += ">";
        for (const char* style : {"normal", "italic"})
            for (const char* weight : {"normal", "bold"})
                text += "<font-triplet name=\"" + otherName(number) + "\" style=\"" + style + "\" weight=\"" +
                        weight + "\"/>";
        text += "</font>";
    }
    return text + "</fonts></renderer></renderers></fop>\n";
}

}  // namespace

std::string nameFormatterFonts(std::u16string& document) {
    const std::vector<const Typeface*> fonts = otherFonts(document);
    nameAll(document, fonts.size());
    return configuration(fonts);
}

std::u16string fileAddress(const std::string& file) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string address = "file://";
    for (unsigned char byte : file) {
        const bool isPlain = std::isalnum(byte) || std::string_view("/-_.~").find(static_cast<char>(byte)) !=
                                                       std::string_view::npos;
        if (isPlain)
            address += static_cast<char>(byte);
        else
            address.append(1, '%').append(1, digits[byte >> 4]).append(1, digits[byte & 15]);
    }
    return fromUtf8(address);
}

}  // namespace rowvane
