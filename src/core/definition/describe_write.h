#pragma once

#include <cstdint>
#include <string_view>

#include "core/definition/syntax_context.h"

// Functions that write the results of Describe and the values in statements.

namespace rowvane {

// The functions whose names begin with "answer" append one value to the result, on a new line.
void answerNumber(RVDescribeContext&, std::int64_t);
void answerText(RVDescribeContext&, std::u16string_view);
void answerYesNo(RVDescribeContext&, bool);
// Appends the text of an attribute, quoted if necessary, or `absent` if the attribute isn't set.
void answerExpression(RVDescribeContext&, const RVAttribute&, std::u16string_view absent = u"?");

// Returns the number of a column in a written definition, which omits columns that were destroyed. Returns 0
// for such a column.
int writtenColumnNumber(const RVInstance&, int column);
// Returns an expression such as "#3 * 2" with the column numbers of the written definition.
std::u16string withWrittenNumbers(const RVInstance&, std::u16string_view expression);
// Returns the text of an attribute with the column numbers of the written definition. It can be a literal, or
// begin with one.
std::u16string writtenSource(const RVInstance&, const RVExprRoot&);

// Returns sort keys as text, such as "name A, price D".
std::u16string sortText(const std::vector<SortKey>&);

void writeNumber(std::u16string& out, std::int64_t);
std::u16string numberText(std::int64_t);
// Writes the shortest text that results in the same number when it is read. Whole numbers are written with
// all digits.
void writeDouble(std::u16string& out, double);
// Writes name="text" and a space. Special characters in the text are escaped.
void writeQuoted(std::u16string& out, std::u16string_view name, std::u16string_view text);
// Returns the text of an attribute that displays a string literally. Tabs are replaced, because an expression
// follows after a tab. "&" is doubled, because a single one marks an access key.
std::u16string literalText(std::u16string_view);
// Writes name=word and a space. Adds quotes if the word couldn't be read otherwise.
void writeWord(std::u16string& out, std::u16string_view name, std::u16string_view word);

}  // namespace rowvane
