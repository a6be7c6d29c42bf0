#pragma once

#include <cstdint>

#include "platform/draw/geometry.h"

namespace rowvane {

class Canvas;
class RVInstance;

// A report of labels shows one row on each label. The labels of a sheet are one line of the layout, as if
// their rows stood side by side; other bands are not shown.

int labelsOnSheet(const RVInstance&);
std::int32_t labelSheetHeight(const RVInstance&);
// The outline of a label, by its number from 0, from the upper left corner of the sheet.
Rect labelPlace(const RVInstance&, int number);

// Draws the outlines of the labels that meet an area, those without rows as well.
void paintLabelOutlines(const RVInstance&, Canvas&, Point sheetCorner, const Rect& area);

}  // namespace rowvane
