#pragma once

#include <cstdint>

#include "platform/draw/geometry.h"

namespace rowvane {

class Canvas;
class RVInstance;

// Label reports show one row on each label. The layout treats the labels of a sheet as one line of rows.
// Other bands aren't shown.

// The number of labels on a sheet, horizontally and vertically. Missing settings are filled in from the
// report.
struct LabelGrid {
    std::int32_t columns = 0, rows = 0;
};
LabelGrid labelGrid(const RVInstance&);
// Returns the labels that are readable on a page and on the margin next to it.
LabelGrid labelGridOn(const RVInstance&, Size page, std::int32_t rightMargin = 0);

// A tolerance of one millimeter, because sheets aren't cut more precisely. 0 on a screen.
std::int32_t millimeter(const RVInstance&);
int labelsOnSheet(const RVInstance&);
std::int32_t labelSheetHeight(const RVInstance&);
// The size of all labels on a sheet, without the gaps after the last ones.
Size labelSheetSize(const RVInstance&);
// Returns how much of a column must be on the paper: its width, minus a few millimeters.
std::int32_t widthNeeded(const RVInstance&, std::int32_t width, int millimetres = 1);
// Returns how much of a label's height must be on the page. Its lower end can be empty.
std::int32_t labelNeeds(const RVInstance&);
// Returns the outline of a label with this index, relative to the upper left corner of the sheet.
Rect labelPlace(const RVInstance&, int number, LabelGrid = {});

// Draws the outlines of all labels in an area, including those without rows.
void paintLabelOutlines(const RVInstance&, Canvas&, Point sheetCorner, const Rect& area, LabelGrid = {});

}  // namespace rowvane
