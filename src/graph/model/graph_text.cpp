#include "graph/model/graph_text.h"

#include "platform/settings.h"
#include "platform/text/text.h"

namespace rowvane {

BGRText::BGRText() {
    font.weight = 400;
    font.pitchAndFamily = 0x26;
    font.face = settings().text(u"Graph", u"FontName", u"Tahoma");
    attributes.background = transparentColor;
}

void BGRText::setFont(const Font& wanted) {
    font = wanted;
    font.escapement = (font.escapement % 3600 + 3600) % 3600;
}

std::u16string decodeEscapes(std::u16string_view text) {
    std::u16string out;
    // Reads a character code with up to `most` digits, and appends the character.
    auto code = [&](std::size_t& at, int base, int most) {
        int number = 0;
        for (; most > 0 && at < text.size(); --most, ++at) {
            const char16_t unit = text[at];
            const int digit = isDigit(unit)                  ? unit - u'0'
                              : unit >= u'A' && unit <= u'F' ? unit - u'A' + 10
                                                             : 99;
            if (digit >= base) break;
            number = number * base + digit;
        }
        out += static_cast<char16_t>(number & 0xFF);
    };
    for (std::size_t at = 0; at < text.size();) {
        const char16_t unit = text[at++];
        if (unit != u'~' || at == text.size()) {
            out += unit;
            continue;
        }
        if (isDigit(text[at])) {
            code(at, 10, 3);
            continue;
        }
        const char16_t escape = text[at++];
        switch (toLower(escape)) {
            case u'h':
                code(at, 16, 2);
                break;
            case u'o':
                code(at, 8, 3);
                break;
            case u'n':
                out += u'\n';
                break;
            case u'r':
                out += u'\r';
                break;
            case u't':
                out += u'\t';
                break;
            case u'b':
                out += u'\b';
                break;
            case u'f':
            case u'v':
                out += u'\v';
                break;
            default:
                out += escape;
        }
    }
    return out;
}

std::u16string_view defaultExpression(BGRTextKind kind, BGRBaseType base) {
    switch (kind) {
        case BGRTextKind::Title:
            return u"title";
        case BGRTextKind::SeriesLabel:
            return u"seriesaxislabel";
        case BGRTextKind::CategoryLabel:
            return u"categoryaxislabel";
        case BGRTextKind::ValueLabel:
            return u"valuesaxislabel";
        case BGRTextKind::SeriesText:
            return u"series";
        case BGRTextKind::CategoryText:
            return u"category";
        case BGRTextKind::ValueText:
            return u"value";
        case BGRTextKind::Graph:
        case BGRTextKind::Legend:
            return base == BGRBaseType::Pie ? u"category" : u"series";
        case BGRTextKind::PieLabels:
            return u"if(seriescount > 1, series,string(percentofseries,\"0.00%\"))";
    }
    return {};
}

}  // namespace rowvane
