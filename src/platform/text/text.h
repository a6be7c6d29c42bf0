#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace rowvane {

// Text services without a locale: results are the same on every machine. Case is mapped unit by unit, so a
// text never changes its length.

char16_t toLower(char16_t unit);
char16_t toUpper(char16_t unit);
std::u16string toLower(std::u16string_view text);
std::u16string toUpper(std::u16string_view text);
void makeLower(std::u16string& text);
void makeUpper(std::u16string& text);

bool isLetter(char32_t character);
bool isLetterOrDigit(char32_t character);
bool isSpace(char32_t character);
inline bool isDigit(char32_t character) {
    return character >= U'0' && character <= U'9';
}

// The character at a position and its length in units; a lone surrogate stands for itself.
struct Character {
    char32_t code;
    std::size_t length;
};
Character characterAt(std::u16string_view text, std::size_t position);
void appendCharacter(std::u16string& out, char32_t character);

// Orders by lower-cased code units: "." < digits < "_" < letters. Below 0, 0 or above 0.
int compareCaseBlind(std::u16string_view a, std::u16string_view b);
bool equalCaseBlind(std::u16string_view a, std::u16string_view b);
bool startsWithCaseBlind(std::u16string_view text, std::u16string_view start);

// The order that people expect of sorted names: signs, digits, letters; letters first without case and
// accents, then accents decide, then lower case before upper case. 0 only for identical texts.
int compareUserOrder(std::u16string_view a, std::u16string_view b);
// The same order as numbers, to sort many texts without comparing them: the next seven letters behind the
// first `skip`. Where these are equal, the texts may still differ.
std::uint64_t userOrderLetters(std::u16string_view text, std::size_t skip);
// How many of the first units are plain letters or signs that both texts have in common, in any case.
std::size_t commonLetters(std::u16string_view a, std::u16string_view b);

// Without the given characters at the end; those at the start count.
std::u16string_view shrStrTrimChar(std::u16string_view text, char16_t blank = u' ');
// Without white space at both ends.
std::u16string_view trimSpace(std::u16string_view text);

// A heading made of a name: "order_date" and "ORDER_DATE" become "Order Date", "orderDate" becomes
// "OrderDate".
std::u16string shrMakeLabel(std::u16string_view name);

// The number at the start of a text, after white space; "." is the decimal mark. What follows the number is
// ignored; `length` counts the units read, 0 when there is no number (its value is then 0). Values out of
// range become infinite or the nearest integer.
double textToDouble(std::u16string_view text, std::size_t* length = nullptr);
std::int32_t textToLong(std::u16string_view text, std::size_t* length = nullptr);
std::uint32_t textToULong(std::u16string_view text, std::size_t* length = nullptr);

// value * numerator / denominator without overflow on the way, halves away from zero; -1 when the result
// doesn't fit or the denominator is 0.
std::int32_t mulDiv(std::int32_t value, std::int32_t numerator, std::int32_t denominator);

// Appends the ASCII characters at the start of a text and answers how many they are.
std::size_t appendAscii(std::string& out, std::u16string_view text);

// For file names, error texts and other interfaces that speak UTF-8. What is malformed becomes U+FFFD.
std::string toUtf8(std::u16string_view text);
std::u16string fromUtf8(std::string_view text);
// The same into a text that is used again and again and keeps its memory.
void assignUtf8(std::u16string& result, std::string_view text);

}  // namespace rowvane
