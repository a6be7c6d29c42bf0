#pragma once

#include <cstdint>

#include "platform/draw/geometry.h"

namespace rowvane {

class Canvas;
class RVInstance;

// A report of labels shows one row on each label. The labels of a sheet are one line of the layout, as if
// their rows stood side by side; other bands are not shown.

// How many labels stand on a sheet: side by side, and one below the other. As the report describes it where
// it says nothing.
struct LabelGrid {
    std::int32_t columns = 0, rows = 0;
};
LabelGrid labelGrid(const RVInstance&);
// Those that can be read on a page, and on the margin beside it.
LabelGrid labelGridOn(const RVInstance&, Size page, std::int32_t rightMargin = 0);

// What misses the page by that still stands on it: sheets aren't cut more exactly. 0 on a screen.
std::int32_t millimetre(const RVInstance&);
int labelsOnSheet(const RVInstance&);
std::int32_t labelSheetHeight(const RVInstance&);
// How much room the labels need on paper: without the gaps behind the last ones.
Size labelSheetSize(const RVInstance&);
// How much of a column so wide has to be on the paper: what its rows show, but for some millimetres.
std::int32_t widthNeeded(const RVInstance&, std::int32_t width, int millimetres = 1);
// How much of a label's height has to be on the page: its lower end may be blank.
std::int32_t labelNeeds(const RVInstance&);
// The outline of a label, by its number from 0, from the upper left corner of the sheet.
Rect labelPlace(const RVInstance&, int number, LabelGrid = {});

// Draws the outlines of the labels that meet an area, those without rows as well.
void paintLabelOutlines(const RVInstance&, Canvas&, Point sheetCorner, const Rect& area, LabelGrid = {});

}  // namespace rowvane
