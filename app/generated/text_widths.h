#pragma once

#include <map>
#include <string>
#include <vector>

#include "generated/generated_look.h"
#include "generated/generated_report.h"

// How wide the texts of a report are, in its own fonts.
class TextWidths {
 public:
    TextWidths(const GeneratedReport& report, const std::vector<GeneratedObject>& objects, ShownOn);

    // All rows of a column.
    double ofCells(const GeneratedObject& column) const;
    double ofText(const std::string& text, const GeneratedObject& shownIn) const;
    // Of the value of an expression in the format of an object.
    double ofValue(const std::string& expression, const GeneratedObject& shownIn) const;
    // The largest that a computed field may show.
    double ofTotal(const GeneratedObject&) const;

 private:
    double measured(const GeneratedObject& column, int rows, bool forPaper, const std::string& text) const;

    const GeneratedReport& report_;
    const ShownOn shownOn_;
    const GeneratedObject* column_;                // in whose font texts are measured
    mutable std::map<std::string, double> known_;  // there
};
