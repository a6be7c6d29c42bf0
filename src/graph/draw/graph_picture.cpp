#include "graph/draw/graph_picture.h"

#include <algorithm>
#include <cmath>

namespace rowvane {

namespace {

constexpr double hitDistance = 2;  // pixels around a line in which a point still hits it

double distance(PathPoint point, PathPoint from, PathPoint to) {
    const double dx = to.x - from.x, dy = to.y - from.y, length = dx * dx + dy * dy;
    double share = length > 0 ? ((point.x - from.x) * dx + (point.y - from.y) * dy) / length : 0;
    share = std::clamp(share, 0.0, 1.0);
    return std::hypot(point.x - from.x - share * dx, point.y - from.y - share * dy);
}

}  // namespace

void GraphShape::draw(Canvas& canvas) const {
    if (label)
        shrDrawTextLogFont(canvas, label->style, label->text, label->box, label->place);
    else if (outline.width > 0 || inside.style != Brush::Style::None)
        canvas.drawPath(path, outline, inside);
}

bool GraphShape::contains(PathPoint point) const {
    if (label || box)
        return (label ? label->box : *box)
            .contains({static_cast<int>(std::floor(point.x)), static_cast<int>(std::floor(point.y))});
    // Lines are thin, so a point near them also hits them.
    const double edge = outline.width / 2 + (inside.style == Brush::Style::None ? hitDistance : 0);
    bool isInside = false;
    for (const std::vector<PathPoint>& part : path.flattened()) {
        for (std::size_t i = 0; i + 1 < part.size(); ++i) {
            const PathPoint &a = part[i], &b = part[i + 1];
            if (distance(point, a, b) <= edge) return true;
            if (inside.style == Brush::Style::None) continue;
            if ((a.y <= point.y) != (b.y <= point.y) &&
                point.x < a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y))
                isInside = !isInside;
        }
    }
    return isInside;
}

void GraphPicture::draw(Canvas& canvas) const {
    for (const auto& layer : layers_)
        for (const GraphShape& shape : layer) shape.draw(canvas);
}

const GraphElement* GraphPicture::elementAt(PathPoint point) const {
    for (auto layer = layers_.rbegin(); layer != layers_.rend(); ++layer)
        for (auto shape = layer->rbegin(); shape != layer->rend(); ++shape)
            if (shape->element.clicked != BGRElementKind::None && shape->contains(point))
                return &shape->element;
    return nullptr;
}

std::optional<Rect> GraphPicture::textBox(BGRElementKind kind) const {
    for (const auto& layer : layers_)
        for (const GraphShape& shape : layer)
            if (shape.label && shape.element.painted == kind) return shape.label->box;
    return std::nullopt;
}

}  // namespace rowvane
