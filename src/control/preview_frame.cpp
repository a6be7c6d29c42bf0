#include "control/preview_frame.h"

#include <algorithm>
#include <array>
#include <string>

#include "core/control_styles.h"
#include "core/instance.h"
#include "platform/draw/text_layout.h"
#include "platform/settings.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool isMetric(const RVInstance& instance) {
    if (instance.units == RVUnits::ThousandthCentimetre) return true;
    return instance.units != RVUnits::ThousandthInch && settings().regional().metric;
}

// Returns the length of a mark on a ruler. Marks for whole and half units are longer.
int tickLength(int thickness, int tick, bool metric) {
    const int usual = thickness * 3 / 4;
    if (tick % (metric ? 10 : 16) == 0) return thickness * 7 / 8;
    if (metric) return usual * (tick % 5 == 0 ? 12 : 6) / 16;
    return usual * (tick % 8 == 0 ? 15 : tick % 4 == 0 ? 12 : tick % 2 == 0 ? 9 : 6) / 16;
}

class Rulers {
 public:
    Rulers(const RVInstance& instance, const PageMetrics& metrics, Canvas& canvas, Point corner)
        : instance_(instance),
          metrics_(metrics),
          canvas_(canvas),
          box_{corner.x, corner.y, corner.x + metrics.extent.width, corner.y + metrics.extent.height},
          isMetric_(isMetric(instance)),
          font_(shrFontCreate(
              {.height = -7 * instance.screen.dpiY / 72, .pitchAndFamily = 0x22, .face = u"Tahoma"})) {}

    void draw() {
        const Size ruler = metrics_.ruler;
        const Rect sheet{box_.left + ruler.width, box_.top + ruler.height, box_.right - ruler.width,
                         box_.bottom - ruler.height};
        forEachTick(metrics_.sheet.width, sheet.width(), instance_.screen.dpiX, [&](int place, int tick) {
            const int x = sheet.left + place, length = tickLength(ruler.height, tick, isMetric_);
            canvas_.line({x, sheet.top - 1}, {x, sheet.top - 1 - length}, line);
            canvas_.line({x, sheet.bottom}, {x, sheet.bottom + length}, line);
            label(tick, {x - 2 * ruler.width, box_.top, x - 1, sheet.top}, DT_RIGHT);
            label(tick, {x - 2 * ruler.width, sheet.bottom, x - 1, box_.bottom}, DT_RIGHT | DT_BOTTOM);
        });
        forEachTick(metrics_.sheet.height, sheet.height(), instance_.screen.dpiY, [&](int place, int tick) {
            const int y = sheet.top + place, length = tickLength(ruler.width, tick, isMetric_);
            canvas_.line({sheet.left - 1, y}, {sheet.left - 1 - length, y}, line);
            canvas_.line({sheet.right, y}, {sheet.right + length, y}, line);
            label(tick, {box_.left, y - ruler.height, sheet.left, y}, DT_BOTTOM);
            label(tick, {sheet.right, y - ruler.height, box_.right, y}, DT_RIGHT | DT_BOTTOM);
        });
    }

    void drawMarks() {
        const Rect inner{box_.left + metrics_.margins.left, box_.top + metrics_.margins.top,
                         box_.right - metrics_.margins.right, box_.bottom - metrics_.margins.bottom};
        const Size ruler = metrics_.ruler;
        for (int x : {inner.left, inner.right})
            for (int y : {box_.top + 1, box_.bottom - ruler.height + 1})
                mark({x, y}, {0, 1}, ruler.height - 2);
        for (int y : {inner.top, inner.bottom})
            for (int x : {box_.left + 1, box_.right - ruler.width + 1}) mark({x, y}, {1, 0}, ruler.width - 2);
    }

 private:
    static constexpr Pen line{};

    // Calls draw(position, number) for each mark of a ruler. The position is in pixels of the window.
    template <typename Draw>
    void forEachTick(int length, int shown, int dotsPerInch, Draw draw) const {
        const int ticks = isMetric_ ? length * 10 / dotsPerInch * 254 / 100 : length * 16 / dotsPerInch;
        const int step = instance_.print.previewZoom < 50 ? 2 : 1;
        // Scale the marks to the sheet on the screen, so that they match its edge.
        const double unit = dotsPerInch / (isMetric_ ? 25.4 : 16.0);
        for (int tick = 0; tick <= ticks; tick += step)
            draw(static_cast<int>(tick * unit * shown / std::max(length, 1)), tick);
    }

    void label(int tick, Rect place, unsigned flags) {
        const int whole = isMetric_ ? 10 : 16;
        if (tick == 0 || tick % whole != 0) return;
        shrDrawText(canvas_, {.font = font_.get()}, fromUtf8(std::to_string(tick / whole)), place,
                    flags | DT_SINGLELINE | DT_NOCLIP | DT_NOPREFIX);
    }

    // Draws a double-headed arrow across a ruler, which marks a margin.
    void mark(Point from, Point along, int length) {
        const int half =
            std::max((measureText({.font = font_.get()}, u"w", 0, DT_SINGLELINE).width / 2 + 1) / 2 * 2, 4);
        const std::array<Point, 14> outline = {{{0, 0},
                                                {-half, half},
                                                {-half, half + 1},
                                                {-1, half + 1},
                                                {-1, length - half - 1},
                                                {-half, length - half - 1},
                                                {-half, length - half},
                                                {0, length},
                                                {half, length - half},
                                                {half, length - half - 1},
                                                {1, length - half - 1},
                                                {1, half + 1},
                                                {half, half + 1},
                                                {half, half}}};
        std::array<Point, 14> placed;
        std::ranges::transform(outline, placed.begin(), [&](Point p) {
            return along.y ? Point{from.x + p.x, from.y + p.y} : Point{from.x + p.y, from.y + p.x};
        });
        canvas_.polygon(placed, {.color = 0xFFFFFF}, {.color = 0x808080});
    }

    const RVInstance& instance_;
    const PageMetrics& metrics_;
    Canvas& canvas_;
    const Rect box_;
    const bool isMetric_;
    const std::shared_ptr<const RealFont> font_;
};

}  // namespace

void drawSheet(const RVInstance& instance, const PageMetrics& metrics, Canvas& canvas, Point corner) {
    const Size ruler = metrics.ruler, extent = metrics.extent;
    canvas.rectangle({corner.x + ruler.width, corner.y + ruler.height,
                      corner.x + extent.width - ruler.width + 1, corner.y + extent.height - ruler.height + 1},
                     {}, {});
    if (ruler.width > 0) Rulers(instance, metrics, canvas, corner).draw();
}

void drawMargins(const RVInstance& instance, const PageMetrics& metrics, Canvas& canvas, Point corner) {
    if (instance.windowStyle & controlShowsPlainPages) return;
    constexpr Color blue = 0xFF0000;
    if (instance.print.previewOutline)
        canvas.rectangle({corner.x + metrics.margins.left, corner.y + metrics.margins.top,
                          corner.x + metrics.extent.width - metrics.margins.right + 1,
                          corner.y + metrics.extent.height - metrics.margins.bottom + 1},
                         {.color = blue}, noBrush);
    if (metrics.ruler.width > 0) Rulers(instance, metrics, canvas, corner).drawMarks();
}

}  // namespace rowvane
