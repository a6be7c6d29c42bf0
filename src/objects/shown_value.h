#pragma once

#include <string>
#include <string_view>

namespace rowvane {

class RVColumnGob;
class RVGob;
class RVInstance;
class RealFont;

// Returns whether an object shows numbers. This is false if a code table replaces them with text.
bool showsNumber(const RVInstance&, const RVGob&);

// Returns whether an object shows dates or times that no code table replaces.
bool showsDate(const RVInstance&, const RVGob&);

// Returns whether the cells of a column show text in several lines if they are high enough. Otherwise, the
// editor scrolls the text horizontally, and the cells show its beginning in one line.
bool wrapsText(const RVColumnGob&);

// Returns whether a text fits into lines of this width if it is only broken at spaces. Numbers must not be
// broken elsewhere: "12345" above "678" looks like two numbers.
bool breaksAtBlanks(std::u16string_view value, const RealFont&, int width);

// Breaks a date into lines of this width. It can also be broken after a punctuation mark: "13.10." above
// "2026". Returns an empty string if it doesn't fit.
std::u16string linesOfDate(std::u16string_view date, const RealFont&, int width);

}  // namespace rowvane
