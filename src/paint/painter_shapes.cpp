#include "core/attributes/colors.h"
#include "objects/shape_gobs.h"
#include "paint/painter.h"

namespace rowvane {

Pen RVPainter::penOf(const RVPen& pen, const RVBackground& background) const {
    constexpr Pen::Style styles[] = {Pen::Style::Solid,      Pen::Style::Dash,       Pen::Style::Dot,
                                     Pen::Style::DashDot,    Pen::Style::DashDotDot, Pen::Style::None,
                                     Pen::Style::InsideFrame};
    const auto style = static_cast<std::size_t>(number(pen.style));
    Pen result{.style = style < std::size(styles) ? styles[style] : Pen::Style::Solid,
               .width = std::max(number(pen.width), 1),
               .color = rvColorToRGB(static_cast<RVColor>(number(pen.color))),
               .gaps = colorBehind(instance_, background)};
    if (!dashesOf(result.style).empty()) result.width = 1;
    return result;
}

Brush RVPainter::brushOf(const RVBrush& brush, const RVBackground& background) const {
    using Hatch = Brush::Hatch;
    constexpr Hatch hatches[] = {Hatch::Horizontal, Hatch::Rising,  Hatch::Vertical,
                                 Hatch::Cross,      Hatch::Falling, Hatch::DiagonalCross};
    constexpr std::size_t solid = std::size(hatches);
    const auto hatch = static_cast<std::size_t>(number(brush.hatch));
    if (hatch > solid) return noBrush;
    Brush result{.color = rvColorToRGB(static_cast<RVColor>(number(brush.color)))};
    if (hatch < solid) {
        result.style = Brush::Style::Hatch;
        result.hatch = hatches[hatch];
        result.gaps = colorBehind(instance_, background);
    }
    return result;
}

void RVPainter::paintShape(const RVRectGob& gob, const Rect& rect) {
    const Pen pen = penOf(gob.pen, gob.background);
    const Brush brush = brushOf(gob.brush, gob.background);
    if (gob.kind() == RVGobKind::Ellipse) {
        canvas_.ellipse(rect, pen, brush);
    } else if (gob.kind() == RVGobKind::RoundRectangle) {
        auto& round = static_cast<const RVRoundRectGob&>(gob);
        canvas_.roundRectangle(rect, {number(round.ellipseWidth), number(round.ellipseHeight)}, pen, brush);
    } else {
        canvas_.rectangle(rect, pen, brush);
    }
}

void RVPainter::paintLine(const RVLineGob& gob, const Rect& rect) {
    // The line runs from its first point to the second one, which isn't drawn.
    const int left = rect.left, right = rect.right - 1, top = rect.top, bottom = rect.bottom - 1;
    const bool toRight = number(gob.x1) <= number(gob.x2), down = number(gob.y1) <= number(gob.y2);
    canvas_.line({toRight ? left : right, down ? top : bottom}, {toRight ? right : left, down ? bottom : top},
                 penOf(gob.pen, gob.background));
}

}  // namespace rowvane
