#include "layout/label_sheet.h"

#include <algorithm>
#include <vector>

#include "core/attributes/units.h"
#include "core/instance.h"
#include "platform/draw/canvas.h"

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

void paintLabelOutlines(const RVInstance& instance, Canvas& canvas, Point sheetCorner, const Rect& area) {
    const LabelSettings& label = instance.label;
    const Size corner{rvUnitsToPixelsX(instance, label.ellipseWidth),
                      rvUnitsToPixelsY(instance, label.ellipseHeight)};
    const Size size{rvUnitsToPixelsX(instance, label.width) + 1,
                    rvUnitsToPixelsY(instance, label.height) + 1};
    // Ends where the sheet leaves the area, however many labels it has.
    auto places = [&](Axis axis, std::int32_t length, std::int32_t spacing, int count, int first, int end) {
        std::vector<int> found;
        for (int i = 0; i < count; ++i) {
            int place = first + start(instance, axis, length, spacing, i);
            if (place >= end || (!found.empty() && place <= found.back())) break;
            found.push_back(place);
        }
        return found;
    };
    CanvasState state(canvas);
    canvas.clip(area);
    const auto across = places(Axis::Horizontal, label.width, label.columnSpacing, columns(instance),
                               sheetCorner.x, area.right);
    for (int y :
         places(Axis::Vertical, label.height, label.rowSpacing, rows(instance), sheetCorner.y, area.bottom)) {
        for (int x : across) {
            const Rect outline{x, y, x + size.width, y + size.height};
            if (intersect(outline, area).isEmpty()) continue;
            if (label.shape == RVGobKind::Ellipse)
                canvas.ellipse(outline, Pen(), noBrush);
            else if (label.shape == RVGobKind::Rectangle)
                canvas.rectangle(outline, Pen(), noBrush);
            else
                canvas.roundRectangle(outline, corner, Pen(), noBrush);
        }
    }
}

}  // namespace rowvane
