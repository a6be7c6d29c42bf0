#pragma once

#include <string>

class GeneratedReport;

// How reports look that the library writes for a select: one set of rules for all styles, in pixels of 96 an
// inch.

// A style with what is usual for its type.
std::string completeStyle(const std::string& style);
// As soon as the report is written.
void dress(GeneratedReport&);
// Once its rows are there, it is known how wide they are and how many decimals their amounts have. In a
// window people also type, so that only texts which are long already get several lines.
enum class ShownOn { Paper, WebPage, Window, Definition };
// Today's are all that paper and web pages show.
inline bool showsOtherRows(ShownOn shownOn) {
    return shownOn == ShownOn::Window || shownOn == ShownOn::Definition;
}
void fitToRows(GeneratedReport&, ShownOn);
