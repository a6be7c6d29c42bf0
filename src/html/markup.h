#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// Functions that escape text for web pages. All text from data and definitions passes through one of them.

// Appends text for the content of an element, or for a quoted attribute.
void appendEscaped(std::u16string& out, std::u16string_view text);
// Appends text for the content of an element, with "<br>" for each line end.
void appendEscapedLines(std::u16string& out, std::u16string_view text);
// Appends ` name="value"`. Tabs and line ends become character references, because XML parsers would replace
// them with blanks.
void appendAttribute(std::u16string& out, std::u16string_view name, std::u16string_view value);
// Appends a string literal for a script, with its quotes. It is plain ASCII, and no value can end the script
// element.
void appendScriptText(std::u16string& out, std::u16string_view text);
// Appends text for a string literal of a script, without quotes.
void appendScriptLetters(std::u16string& out, std::u16string_view part);
// Appends a value at any position in a script, inside or outside a string literal. Numbers are copied; of
// other values, only letters and digits remain unescaped. So the value can't end a literal, whatever its
// quotes are.
void appendScriptValue(std::u16string& out, std::u16string_view value);
// Appends text for a string in a style sheet, without quotes. The result is plain ASCII, for pages in any
// encoding, and contains no XML markup. The characters in `special` are escaped, too.
void appendCssText(std::u16string& out, std::u16string_view text, std::u16string_view special = {});
// Appends percent-encoded text for a part of an address, such as an argument.
void appendUrlEncoded(std::u16string& out, std::u16string_view text);
// Returns bytes in the form that "data:" addresses need.
std::u16string base64(std::string_view bytes);

// Returns the length of the character reference, such as "&amp;", at the start of the text, or 0 if there is
// none.
std::size_t referenceLength(std::u16string_view text);
// Returns the text with all character references replaced by their characters.
std::u16string withoutReferences(std::u16string_view text);

}  // namespace rowvane
