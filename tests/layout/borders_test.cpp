#include "layout/borders.h"

#include <gtest/gtest.h>

#include "core/instance.h"
#include "platform/draw/raster_canvas.h"
#include "platform/draw/system_table.h"
#include "tests/support/recording_canvas.h"

using namespace rowvane;

TEST(Borders, KeepTheirWidthWhenZoomedOut) {
    RVInstance instance;
    auto shadow = [&](int zoom) {
        instance.zoom = zoom;
        return RVPaintAccentHelper(instance).GetBorderInsets(BorderStyle::ShadowBox).right;
    };
    EXPECT_EQ(shadow(100), 4);
    EXPECT_EQ(shadow(50), 2);
    EXPECT_EQ(shadow(10), 1);
}

TEST(Borders, SurroundTheRectangleWithoutCoveringIt) {
    RVInstance instance;
    const RVPaintAccentHelper borders(instance);
    constexpr Color inside = 0x00FF00;
    const Rect rect{10, 10, 30, 20};
    for (int style = 1; style <= 8; ++style) {
        RasterCanvas canvas({40, 30}, inside);
        const auto border = static_cast<BorderStyle>(style);
        borders.DrawBorder(canvas, border, rect, {});
        const Rect outer = borders.GetBorderRect(border, rect);
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 40; ++x) {
                const bool isFree = rect.contains({x, y}) || !outer.contains({x, y});
                EXPECT_TRUE(!isFree || canvas.image().at(x, y) == pixelOf(inside))
                    << style << " " << x << "," << y;
            }
        EXPECT_NE(canvas.image().at(20, 20), pixelOf(inside)) << style;
    }
}

TEST(Borders, BevelsBlendFromOneColorToAnother) {
    RVInstance instance;
    instance.zoom = 200;
    RecordingCanvas canvas;
    RVPaintAccentHelper(instance).DrawBorder(canvas, BorderStyle::Lowered, {10, 10, 30, 20}, {});
    const std::string calls = canvas.describe();
    // There are four rings, from the color of the shadow outside to the lightest color inside.
    EXPECT_EQ(std::count(calls.begin(), calls.end(), '\n'), 16);
    EXPECT_NE(calls.find("fill 6,6 34,7 brush #949494"), calls.npos) << calls;
    EXPECT_NE(calls.find("fill 9,9 31,10 brush #E4E4E4"), calls.npos) << calls;
}
