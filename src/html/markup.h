#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// Texts in pages. Whatever comes from data or definitions goes through these.

// In an element or a quoted attribute.
void appendEscaped(std::u16string& out, std::u16string_view text);
// A text with a line break for each line end.
void appendEscapedLines(std::u16string& out, std::u16string_view text);
// ` name="value"`. XML would make blanks of tabs and line ends.
void appendAttribute(std::u16string& out, std::u16string_view name, std::u16string_view value);
// A text of a script, with its quotes. It is plain ASCII, and no value can end the script around it.
void appendScriptText(std::u16string& out, std::u16string_view text);
// A part of such a text, without them.
void appendScriptLetters(std::u16string& out, std::u16string_view part);
// A value wherever a script has one: a number as it is, of other texts only letters and digits. It can't end
// the text around it, whatever its quotes are.
void appendScriptValue(std::u16string& out, std::u16string_view value);
// A text of a style sheet, without its quotes: plain ASCII, whatever the encoding of the page or file, and
// nothing that XML reads; nor what is special where it stands.
void appendCssText(std::u16string& out, std::u16string_view text, std::u16string_view special = {});
// A part of an address, such as an argument.
void appendUrlEncoded(std::u16string& out, std::u16string_view text);
// Bytes as a "data:" address holds them.
std::u16string base64(std::string_view bytes);

// And the other way round: "&amp;" and its like at the start of a text, 0 for none; and a text with the
// characters in their place.
std::size_t referenceLength(std::u16string_view text);
std::u16string withoutReferences(std::u16string_view text);

}  // namespace rowvane
