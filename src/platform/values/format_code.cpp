#include "platform/values/format_code.h"

#include <algorithm>

#include "platform/text/text.h"

namespace rowvane {

FormatReader::Kind FormatReader::next() {
    if (at_ == text_.size()) return Kind::End;
    auto upTo = [this](char16_t end, Kind kind) {
        std::size_t close = text_.find(end, at_);
        if (close == text_.npos) return Kind::Bad;
        element_ = text_.substr(at_, close - at_);
        at_ = close + 1;
        return kind;
    };
    element_ = text_.substr(at_++, 1);
    switch (element_[0]) {
        case u';':
            return Kind::Section;
        case u'[':
            return upTo(u']', Kind::Keyword);
        case u'\'':
            return upTo(u'\'', Kind::Literal);
        case u'\\':
            if (at_ == text_.size()) return Kind::Bad;
            element_ = text_.substr(at_++, 1);
            return Kind::Literal;
        default:
            return Kind::Symbol;
    }
}

int FormatReader::takeRun() {
    int count = 1;
    for (; at_ < text_.size() && toLower(text_[at_]) == toLower(symbol()); ++at_) ++count;
    return count;
}

void addLiteral(std::u16string& code, std::u16string_view text) {
    if (text.empty()) return;
    if (!code.empty() && code.back() == LiteralEnd) {
        code.pop_back();
    } else {
        code += LiteralStart;
    }
    // Omit control characters that would end the literal or the format. They aren't visible anyway.
    for (char16_t unit : text) {
        if (unit != 0 && unit != LiteralEnd) code += unit;
    }
    code += LiteralEnd;
}

void addColor(std::u16string& code, std::u16string_view keyword) {
    struct Named {
        const char16_t* name;
        std::int32_t color;
    };
    constexpr Named names[] = {
        {u"black", 0x000000},   {u"blue", 0xFF0000}, {u"cyan", 0xFFFF00},  {u"green", 0x008000},
        {u"magenta", 0xFF00FF}, {u"red", 0x0000FF},  {u"white", 0xFFFFFF}, {u"yellow", 0x00FFFF},
    };
    auto named = std::find_if(std::begin(names), std::end(names),
                              [&](const Named& entry) { return equalCaseBlind(entry.name, keyword); });
    std::int32_t color = named != std::end(names) ? named->color : textToLong(keyword);
    if (named == std::end(names) && color == 0) return;
    code += FormatColor;
    for (int shift : {0, 8, 16}) code += formatOperand(color >> shift & 0xFF);
}

bool hasColor(std::u16string_view format) {
    FormatReader reader(format);
    std::u16string code;
    for (FormatReader::Kind kind; (kind = reader.next()) != FormatReader::Kind::End;) {
        if (kind == FormatReader::Kind::Bad) return false;
        if (kind == FormatReader::Kind::Keyword) addColor(code, reader.element());
    }
    return !code.empty();
}

std::u16string escapedForFormat(std::u16string_view text) {
    std::u16string escaped;
    for (char16_t unit : text) {
        escaped += u'\\';
        escaped += unit;
    }
    return escaped;
}

SectionWalk::SectionWalk(std::u16string_view compiled, int section) : code_(compiled) {
    for (; section > 0; --section) {
        while (at_ < code_.size() && code_[at_] != NextSection) {
            if (code_[at_] == LiteralStart)
                at_ = std::min(code_.find(char16_t(LiteralEnd), at_), code_.size() - 1);
            ++at_;
        }
        if (at_ == code_.size()) {
            own_ = false;
            at_ = 0;
            return;
        }
        ++at_;
    }
}

char16_t SectionWalk::next(std::u16string& out) {
    while (at_ < code_.size()) {
        char16_t code = code_[at_++];
        if (code == NextSection) {
            at_ = code_.size();
        } else if (code == LiteralStart) {
            std::size_t end = std::min(code_.find(char16_t(LiteralEnd), at_), code_.size());
            out += code_.substr(at_, end - at_);
            at_ = std::min(end + 1, code_.size());
        } else if (code == FormatColor) {
            color_ = 0;
            for (int shift : {0, 8, 16}) color_ |= static_cast<std::uint32_t>(operand() & 0xFF) << shift;
            // 0 means that the format specifies no color. The highest byte is ignored when drawing.
            if (color_ == 0) color_ = 0x01000000;
        } else {
            return code;
        }
    }
    return 0;
}

}  // namespace rowvane
