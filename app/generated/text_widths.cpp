#include "generated/text_widths.h"

#include <algorithm>
#include <climits>

#include "rowvane/rowvane.h"
#include "text.h"

namespace {

constexpr double hair = 2;   // prevents line breaks due to rounding
constexpr double digit = 6;  // numbers may get another digit

}  // namespace

TextWidths::TextWidths(const GeneratedReport& report, const std::vector<GeneratedObject>& objects,
                       ShownOn shownOn)
    : report_(report), shownOn_(shownOn) {
    const auto column = std::ranges::find(objects, "column", &GeneratedObject::kind);
    column_ = column == objects.end() ? nullptr : &*column;
}

// The library can't return a width. It fits the column to the text; read its new width and restore the old
// one.
double TextWidths::measured(const GeneratedObject& column, int rows, bool forPaper,
                            const std::string& text) const {
    const std::string name = "#" + std::to_string(column.column) + ".width", before = report_.property(name);
    rvFitColumn(report_.control(), column.column, rows, forPaper, toUtf16(text).c_str());
    const double width = report_.across(name);
    rvStgFree(report_.control(), rvModify(report_.control(), toUtf16(name + "=" + before).c_str()));
    return width;
}

double TextWidths::ofCells(const GeneratedObject& column) const {
    const double onPaper = measured(column, INT_MAX, true, ""),
                 onScreen = shownOn_ == ShownOn::Paper ? 0 : measured(column, INT_MAX, false, "");
    return std::max(onPaper, onScreen) + hair + (column.isNumber() ? digit : 0);
}

double TextWidths::ofText(const std::string& text, const GeneratedObject& shownIn) const {
    if (!column_) return 0;
    constexpr int bold = 700;
    constexpr double ofBold = 1.1;
    const int height = report_.number(shownIn.name + ".font.height");
    const int measuredHeight = report_.number(column_->name + ".font.height");
    const bool areBothPoints = height < 0 && measuredHeight < 0;
    const double size = areBothPoints ? static_cast<double>(height) / measuredHeight : 1;
    const bool isBold = report_.number(shownIn.name + ".font.weight") >= bold;
    const auto [known, isNew] = known_.try_emplace(text);
    // In a grid, the width includes the heading and totals of the column, so subtract the width without text.
    if (isNew) known->second = measured(*column_, 0, false, text) - measured(*column_, 0, false, "");
    return known->second * size * (isBold ? ofBold : 1) + hair;
}

double TextWidths::ofValue(const std::string& expression, const GeneratedObject& shownIn) const {
    std::string format;
    for (char sign : report_.property(shownIn.name + ".format"))
        format += sign == '"' ? "~\"" : std::string(1, sign);
    return ofText(evaluated(report_.control(), "string(" + expression + ", \"" + format + "\")"), shownIn);
}

double TextWidths::ofTotal(const GeneratedObject& object) const {
    const std::string amount = object.isTotal() ? object.summed() : object.expression;
    const std::string function = object.expression.starts_with("sum(") ? "sum" : "max";
    const bool isNegative = report_.numberOfAll("min(" + amount) < 0;
    return ofValue((isNegative ? "-" : "") + function + "(abs(" + amount + ") for all)", object) + digit;
}
