#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// What the compilers of number, date and text formats share: the codes around those of the values, the reader
// of the format text and the walk over a compiled section.

enum FormatCode : char16_t {
    LiteralStart = 23,  // the characters up to LiteralEnd stand for themselves
    LiteralEnd = 24,
    FormatColour = 28,  // operands: red, green, blue
    NextSection = 30,
};

// Operands lie above all codes, so that a walk can pass over them.
constexpr char16_t formatOperand(int value) {
    return static_cast<char16_t>(0x100 + (value < 0xFE00 ? value : 0xFE00));
}

class FormatReader {
 public:
    enum class Kind { End, Section, Keyword, Literal, Symbol, Bad };

    explicit FormatReader(std::u16string_view text) : text_(text) {}

    // Moves to the next element: ";", "[keyword]", quoted text or one other character.
    Kind next();
    // The keyword without brackets, the literal without quotes, or the character.
    std::u16string_view element() const { return element_; }
    char16_t symbol() const { return element_[0]; }
    // The text behind the element, and a way to take some of it.
    std::u16string_view rest() const { return text_.substr(at_); }
    void skip(std::size_t count) { at_ += count; }
    // How often the symbol stands here, in any case; moves behind the last.
    int takeRun();

 private:
    std::u16string_view text_;
    std::u16string_view element_;
    std::size_t at_ = 0;
};

// Adds characters that stand for themselves; neighbours become one literal.
void addLiteral(std::u16string& code, std::u16string_view text);
// Whether a format has a colour for some values.
bool hasColour(std::u16string_view format);
// Adds the colour that a keyword names or numbers; an unknown name has none.
void addColour(std::u16string& code, std::u16string_view keyword);
// Every character marked as a literal, for regional signs within a format text.
std::u16string escapedForFormat(std::u16string_view text);

// Hands the elements of one section to a Section: literal(text), keyword(name) and symbol(reader), the last
// two false for what has no place there.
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

// Compiles a format section by section. A Section is made with its number, takes the elements of its text and
// gives its code, which is empty when the text is malformed.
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
    // Walks the section with this number, or the first when the format has none for it.
    SectionWalk(std::u16string_view compiled, int section);
    bool isOwnSection() const { return own_; }

    // The next code of a value, 0 at the end. Literals on the way are written, colours kept.
    char16_t next(std::u16string& out);
    int operand() { return at_ < code_.size() ? code_[at_++] - 0x100 : 0; }
    // An operand that is stored as it is.
    int plainOperand() { return at_ < code_.size() ? code_[at_++] : 0; }
    std::uint32_t colour() const { return colour_; }

 private:
    std::u16string_view code_;
    std::size_t at_ = 0;
    std::uint32_t colour_ = 0;
    bool own_ = true;
};

// Typed text that is read along a format.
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
    // As many units as fit the test.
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
