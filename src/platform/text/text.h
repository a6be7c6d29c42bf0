#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace rowvane {

// Functions for strings that don't depend on a locale: results are the same on every computer. Case is
// converted unit by unit, so the length of a string never changes.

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

// The character at a position and its length in units. An unpaired surrogate is returned as a character.
struct Character {
    char32_t code;
    std::size_t length;
};
Character characterAt(std::u16string_view text, std::size_t position);
void appendCharacter(std::u16string& out, char32_t character);

// Compares lowercase code units: "." < digits < "_" < letters. Returns a negative number, 0 or a positive
// number.
int compareCaseBlind(std::u16string_view a, std::u16string_view b);
bool equalCaseBlind(std::u16string_view a, std::u16string_view b);
bool startsWithCaseBlind(std::u16string_view text, std::u16string_view start);

// Compares names in the order that users expect in sorted lists: punctuation, digits, letters. Letters are
// first compared without case and accents. If all are equal, accents decide, and then lowercase comes before
// uppercase. Returns 0 only for identical strings.
int compareUserOrder(std::u16string_view a, std::u16string_view b);
// Returns the seven letters after the first `skip` as a number. Comparing these numbers gives the order of
// compareUserOrder, which makes sorting many strings faster. If the numbers are equal, the strings may still
// differ.
std::uint64_t userOrderLetters(std::u16string_view text, std::size_t skip);
// Returns the length of the common start of both strings, ignoring case. Stops at the first character outside
// ASCII.
std::size_t commonLetters(std::u16string_view a, std::u16string_view b);

// Removes the given character from the end of a string, but not from its start.
std::u16string_view shrStrTrimChar(std::u16string_view text, char16_t blank = u' ');
// Removes white space from both ends.
std::u16string_view trimSpace(std::u16string_view text);

// Appends a value to comma- or tab-separated text, in quotes if other programs would misread it without them.
// Omits U+0000, because many programs ignore the rest of the line after it.
void appendSeparated(std::u16string& out, std::u16string_view value, char16_t separator);

// Converts a name to a heading: "order_date", "ORDER_DATE" and "orderDate" become "Order Date".
std::u16string shrMakeLabel(std::u16string_view name);

// Read the number at the start of a string, after white space, and ignore the rest. The decimal mark is ".".
// `length` receives the number of units that were read, including white space. If there is no number,
// `length` and the result are 0. Values out of range become infinite or the nearest integer.
double textToDouble(std::u16string_view text, std::size_t* length = nullptr);
std::int32_t textToLong(std::u16string_view text, std::size_t* length = nullptr);
std::uint32_t textToULong(std::u16string_view text, std::size_t* length = nullptr);

// Returns value * numerator / denominator, with halves rounded away from zero. The product can't overflow.
// Returns -1 if the result doesn't fit, or if the denominator is 0.
std::int32_t mulDiv(std::int32_t value, std::int32_t numerator, std::int32_t denominator);

// Appends the ASCII characters at the start of a string, and returns their number.
std::size_t appendAscii(std::string& out, std::u16string_view text);

// Convert between UTF-16 and UTF-8, which file names, error messages and other interfaces use. Invalid parts
// become U+FFFD.
std::string toUtf8(std::u16string_view text);
std::u16string fromUtf8(std::string_view text);
// Converts UTF-8 into an existing string, whose memory is reused.
void assignUtf8(std::u16string& result, std::string_view text);

}  // namespace rowvane
