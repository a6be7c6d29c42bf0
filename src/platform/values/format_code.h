#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// Shared by the compilers of number, date and string formats: the codes that all formats have, the reader of
// the format text, and the iteration over a compiled section.

enum FormatCode : char16_t {
    LiteralStart = 23,  // the characters up to LiteralEnd are literal
    LiteralEnd = 24,
    FormatColor = 28,  // operands: red, green, blue
    NextSection = 30,
};

// Operands are greater than all codes, so that a search for a code can skip them.
constexpr char16_t formatOperand(int value) {
    return static_cast<char16_t>(0x100 + (value < 0xFE00 ? value : 0xFE00));
}

class FormatReader {
 public:
    enum class Kind { End, Section, Keyword, Literal, Symbol, Bad };

    explicit FormatReader(std::u16string_view text) : text_(text) {}

    // Moves to the next element: ";", "[keyword]", quoted text, or one other character.
    Kind next();
    // Returns the keyword without brackets, the literal without quotes, or the character.
    std::u16string_view element() const { return element_; }
    char16_t symbol() const { return element_[0]; }
    // The text after the current element. skip() moves past a part of it.
    std::u16string_view rest() const { return text_.substr(at_); }
    void skip(std::size_t count) { at_ += count; }
    // Returns the number of consecutive symbols like the current one, in any case, and moves past them.
    int takeRun();

 private:
    std::u16string_view text_;
    std::u16string_view element_;
    std::size_t at_ = 0;
};

// Appends literal characters. Adjacent literals are merged.
void addLiteral(std::u16string& code, std::u16string_view text);
// Returns true if a format specifies a color for some values.
bool hasColor(std::u16string_view format);
// Appends the color whose name or number is `keyword`. Appends nothing for an unknown name.
void addColor(std::u16string& code, std::u16string_view keyword);
// Marks every character as a literal, so that regional characters can be inserted into a format.
std::u16string escapedForFormat(std::u16string_view text);

// Passes the elements of one section to a Section: literal(text), keyword(name) and symbol(reader). The last
// two return false if the element isn't allowed there.
template <class Section>
FormatReader::Kind readSection(Section& section, FormatReader& reader) {
    using Kind = FormatReader::Kind;
    for (;;) {
        Kind kind = reader.next();
        if (kind == Kind::Literal)
            section.literal(reader.element());
        else if (kind != Kind::Keyword && kind != Kind::Symbol)
            return kind;
        else if (!(kind == Kind::Keyword ? section.keyword(reader.element()) : section.symbol(reader)))
            return Kind::Bad;
    }
}

// Compiles a format section by section. A Section is constructed with its number, receives the elements of
// its text, and returns its code. The code is empty if the text is malformed.
template <class Section>
std::optional<std::u16string> compileSections(std::u16string_view text, int most) {
    std::u16string code;
    FormatReader reader(text);
    for (int number = 0; number < most; ++number) {
        Section section(number);
        FormatReader::Kind end = readSection(section, reader);
        std::u16string part = section.finish();
        if (part.empty() || end == FormatReader::Kind::Bad) return std::nullopt;
        code += part;
        if (end == FormatReader::Kind::End) return code;
        code += NextSection;
    }
    return std::nullopt;
}

class SectionWalk {
 public:
    // Iterates over the section with this number, or over the first one if the format doesn't have it.
    SectionWalk(std::u16string_view compiled, int section);
    bool isOwnSection() const { return own_; }

    // Returns the next code of a value, or 0 at the end. Appends literals before it to `out`, and stores
    // colors.
    char16_t next(std::u16string& out);
    int operand() { return at_ < code_.size() ? code_[at_++] - 0x100 : 0; }
    // Returns an operand that is stored without an offset.
    int plainOperand() { return at_ < code_.size() ? code_[at_++] : 0; }
    std::uint32_t color() const { return color_; }

 private:
    std::u16string_view code_;
    std::size_t at_ = 0;
    std::uint32_t color_ = 0;
    bool own_ = true;
};

// The first year that can follow a day and a month without separators. "20060521" begins with the year.
constexpr int leastJoinedYear = 1300;

// Typed text that is read from left to right, guided by a format.
class TypedText {
 public:
    explicit TypedText(std::u16string_view text) : rest_(text) {}

    bool atEnd() const { return rest_.empty(); }
    std::u16string_view rest() const { return rest_; }
    char16_t next() const { return rest_.empty() ? u'\0' : rest_[0]; }
    char16_t take() {
        char16_t unit = next();
        if (!rest_.empty()) rest_.remove_prefix(1);
        return unit;
    }
    bool take(std::u16string_view expected) {
        if (!rest_.starts_with(expected)) return false;
        rest_.remove_prefix(expected.size());
        return true;
    }
    // Takes the longest start whose characters pass the test, up to `most` of them.
    template <class Test>
    std::u16string_view takeWhile(Test test, std::size_t most = ~std::size_t(0)) {
        std::size_t length = 0;
        while (length < rest_.size() && length < most && test(rest_[length])) ++length;
        std::u16string_view taken = rest_.substr(0, length);
        rest_.remove_prefix(length);
        return taken;
    }

 private:
    std::u16string_view rest_;
};

}  // namespace rowvane
