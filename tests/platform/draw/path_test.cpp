#include "platform/draw/path.h"

#include <gtest/gtest.h>

#include "platform/draw/raster_canvas.h"
#include "tests/support/recording_canvas.h"

namespace rowvane {
namespace {

Path ring() {
    Path path;
    path.ellipse({10, 10}, 8, 8);
    path.ellipse({10, 10}, 4, 4);
    return path;
}

TEST(Path, HasSoftEdgesAndHoles) {
    RasterCanvas canvas({20, 20});
    canvas.drawPath(ring(), {}, {.color = 0});
    EXPECT_EQ(colorOf(canvas.image().at(10, 4)), 0u);
    EXPECT_EQ(colorOf(canvas.image().at(10, 10)), 0xFFFFFFu);
    const Color edge = colorOf(canvas.image().at(4, 4));
    EXPECT_TRUE(edge > 0 && edge < 0xFFFFFF) << edge;
}

TEST(Path, UsesTheOriginAndTheClipRegion) {
    RasterCanvas canvas({20, 20});
    canvas.clip(Rect{0, 0, 5, 20});
    canvas.moveOrigin(2, 0);
    Path path;
    path.rectangle(1, 1, 10, 10);
    canvas.drawPath(path, {}, {.style = Brush::Style::Hatch, .color = 0, .gaps = 0xFF});
    EXPECT_EQ(colorOf(canvas.image().at(2, 5)), 0xFFFFFFu);
    EXPECT_EQ(colorOf(canvas.image().at(3, 4)), 0u) << "a line of the hatch";
    EXPECT_EQ(colorOf(canvas.image().at(3, 5)), 0xFFu);
    EXPECT_EQ(colorOf(canvas.image().at(5, 5)), 0xFFFFFFu);
}

TEST(Path, DrawsLinesOfTheirWidth) {
    // Returns the total darkness of the picture, in black pixels.
    const auto ink = [](double width, std::initializer_list<PathPoint> points) {
        RasterCanvas canvas({40, 40});
        Path path;
        for (const PathPoint& point : points)
            path.isEmpty() ? path.moveTo(point.x, point.y) : path.lineTo(point.x, point.y);
        canvas.drawPath(path, {.width = width, .color = 0}, noBrush);
        double dark = 0;
        for (std::uint32_t pixel : canvas.image().pixels) dark += 1 - (pixel & 0xFF) / 255.0;
        return dark;
    };
    constexpr double cap = 3.14 / 4;  // the area of both round ends, for a width of 1
    for (double width : {0.4, 1.0, 2.0, 5.0}) {
        const double ends = cap * width * width;
        EXPECT_NEAR(ink(width, {{5, 10.5}, {25, 10.5}}), 20 * width + ends, 1);
        EXPECT_NEAR(ink(width, {{5, 5}, {25, 20}}), 25 * width + ends, 1);
        EXPECT_NEAR(ink(width, {{5, 5}, {25, 20}, {5, 5}}), 25 * width + ends, 1) << "once is enough";
        EXPECT_NEAR(ink(width, {{5, 30}, {5, -1e7}}), 30 * width, 1 + ends);
    }
}

// A device that doesn't support paths draws them as polygons.
TEST(Path, IsDrawnAsPolygonsOnOtherDevices) {
    RasterCanvas exact({20, 20});
    exact.Canvas::drawPath(ring(), {.width = 1, .color = 0xFF}, {.color = 0});
    EXPECT_EQ(colorOf(exact.image().at(10, 4)), 0u);
    EXPECT_EQ(colorOf(exact.image().at(10, 10)), 0xFFFFFFu);
    EXPECT_EQ(colorOf(exact.image().at(2, 10)), 0xFFu);
}

}  // namespace
}  // namespace rowvane
