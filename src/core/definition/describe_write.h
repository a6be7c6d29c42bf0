#pragma once

#include <cstdint>
#include <string_view>

#include "core/definition/syntax_context.h"

// Answers of Describe, one a line, and the pieces of written statements.

namespace rowvane {

void answerNumber(RVDescribeContext&, std::int64_t);
void answerText(RVDescribeContext&, std::u16string_view);
void answerYesNo(RVDescribeContext&, bool);
// The text of an attribute, in quotes where it would otherwise not read as one value; `absent` without one.
void answerExpression(RVDescribeContext&, const RVAttribute&, std::u16string_view absent = u"?");

// Columns whose predecessor was destroyed have other numbers in a written definition: 0 for one that is gone.
int writtenColumnNumber(const RVInstance&, int column);
// "#3 * 2" with the numbers that the columns have there.
std::u16string withWrittenNumbers(const RVInstance&, std::u16string_view expression);
// The same for an attribute, which may be a literal or have one before its expression.
std::u16string writtenSource(const RVInstance&, const RVExprRoot&);

// "name A, price D"
std::u16string sortText(const std::vector<SortKey>&);

void writeNumber(std::u16string& out, std::int64_t);
std::u16string numberText(std::int64_t);
// A short text that reads back as the same number; whole numbers have all their digits.
void writeDouble(std::u16string& out, double);
// name="text" and a blank, the text escaped.
void writeQuoted(std::u16string& out, std::u16string_view name, std::u16string_view text);
// What an attribute has to say so that people see this text, whoever wrote it: an expression begins behind a
// tab, and a single "&" is a key to press.
std::u16string literalText(std::u16string_view);
// name=word and a blank; in quotes what wouldn't be read back as it stands.
void writeWord(std::u16string& out, std::u16string_view name, std::u16string_view word);

}  // namespace rowvane
