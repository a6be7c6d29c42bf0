#include "control/label_sheet.h"

#include <algorithm>

#include "core/instance.h"
#include "core/units.h"

namespace rowvane {

namespace {

// As many as a Modify accepts: their product fits an integer.
int rows(const RVInstance& instance) {
    return std::clamp(instance.label.rows, 1, 32000);
}
int columns(const RVInstance& instance) {
    return std::clamp(instance.label.columns, 1, 32000);
}

// Where a label with this many others before it begins.
std::int32_t start(const RVInstance& instance, Axis axis, std::int32_t size, std::int32_t spacing,
                   int before) {
    std::int64_t length = (std::int64_t{size} + spacing) * before;
    return rvUnitsToPixels(instance, axis,
                           static_cast<std::int32_t>(std::clamp<std::int64_t>(length, INT32_MIN, INT32_MAX)));
}

}  // namespace

int labelsOnSheet(const RVInstance& instance) {
    return rows(instance) * columns(instance);
}

std::int32_t labelSheetHeight(const RVInstance& instance) {
    return std::max(
        start(instance, Axis::Vertical, instance.label.height, instance.label.rowSpacing, rows(instance)), 0);
}

Rect labelPlace(const RVInstance& instance, int number) {
    const LabelSettings& label = instance.label;
    int column = label.topDown ? number / rows(instance) : number % columns(instance);
    int row = label.topDown ? number % rows(instance) : number / columns(instance);
    int left = start(instance, Axis::Horizontal, label.width, label.columnSpacing, column);
    int top = start(instance, Axis::Vertical, label.height, label.rowSpacing, row);
    return {left, top, left + rvUnitsToPixelsX(instance, label.width),
            top + rvUnitsToPixelsY(instance, label.height)};
}

}  // namespace rowvane
