#pragma once

#include <map>
#include <string>
#include <vector>

#include "generated/generated_look.h"
#include "generated/generated_report.h"

// Measures text in the fonts of a report.
class TextWidths {
 public:
    TextWidths(const GeneratedReport& report, const std::vector<GeneratedObject>& objects, ShownOn);

    // Returns the width of the widest value in a column.
    double ofCells(const GeneratedObject& column) const;
    double ofText(const std::string& text, const GeneratedObject& shownIn) const;
    // Returns the width of an expression's value in the format of an object.
    double ofValue(const std::string& expression, const GeneratedObject& shownIn) const;
    // Returns the width of the largest value that a total can have.
    double ofTotal(const GeneratedObject&) const;

 private:
    double measured(const GeneratedObject& column, int rows, bool forPaper, const std::string& text) const;

    const GeneratedReport& report_;
    const ShownOn shownOn_;
    const GeneratedObject* column_;                // the column whose font is used for measuring
    mutable std::map<std::string, double> known_;  // widths in this font
};
