#pragma once

#include <string>

class GeneratedReport;

// The layout of reports that are generated for --select. The rules are the same for all styles. Lengths are
// pixels, 96 to an inch.

// Adds the default settings of its type to a style.
std::string completeStyle(const std::string& style);
// Sets the appearance of a new report, before its rows are retrieved.
void formatReport(GeneratedReport&);
// The device for which a report is generated. In a window, the user also types text. So only columns that
// already contain long text get several lines.
enum class ShownOn { Paper, WebPage, Window, Definition };
// Returns true if the layout must also fit rows other than the current ones.
inline bool showsOtherRows(ShownOn shownOn) {
    return shownOn == ShownOn::Window || shownOn == ShownOn::Definition;
}
// Fits the layout to the retrieved rows: widths of columns, decimals of amounts, and paper.
void fitToRows(GeneratedReport&, ShownOn);
