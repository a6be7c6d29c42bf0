#pragma once

#include <string>
#include <string_view>

namespace rowvane {

class RVGob;
class RVInstance;
class RealFont;

// Whether an object shows numbers, and not what stands for them in a list.
bool showsNumber(const RVInstance&, const RVGob&);

// The same for dates and times.
bool showsDate(const RVInstance&, const RVGob&);

// Whether lines so wide can hold a number or a date without ending inside one: "12345" above "678" would be
// read as two.
bool breaksAtBlanks(std::u16string_view value, const RealFont&, int width);

// A date as it stands on lines so wide, which may also end behind one of its signs: "13.10." above "2026".
// Empty when it has no room there.
std::u16string linesOfDate(std::u16string_view date, const RealFont&, int width);

}  // namespace rowvane
