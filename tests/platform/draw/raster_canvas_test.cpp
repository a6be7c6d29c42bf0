#include "platform/draw/raster_canvas.h"

#include <gtest/gtest.h>

#include <climits>
#include <functional>

namespace rowvane {
namespace {

constexpr Color white = 0xFFFFFF;
constexpr Color gray = 0xC0C0C0;

// Returns a line of text for each row of pixels.
std::string show(const RasterCanvas& canvas) {
    std::string rows;
    const Image& image = canvas.image();
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            const Color color = colorOf(image.at(x, y));
            rows += color == white ? '.' : color == 0 ? '#' : color == gray ? '+' : '?';
        }
        rows += '\n';
    }
    return rows;
}

struct Drawing {
    const char* name;
    std::function<void(Canvas&)> draw;
    const char* expected;
};

class DrawnShapes : public testing::TestWithParam<Drawing> {};

TEST_P(DrawnShapes, CoverTheExactPixels) {
    RasterCanvas canvas({8, 6});
    GetParam().draw(canvas);
    EXPECT_EQ(show(canvas), GetParam().expected + 1);
}

const Brush filled{.color = gray};

INSTANTIATE_TEST_SUITE_P(
    Canvas, DrawnShapes,
    testing::Values(
        Drawing{"RectangleHasItsOutlineInside",
                [](Canvas& c) {
                    c.rectangle({1, 1, 7, 5}, {}, filled);
                },
                R"(
........
.######.
.#++++#.
.#++++#.
.######.
........
)"},
        Drawing{"RectangleWithoutPenIsSmaller",
                [](Canvas& c) {
                    c.rectangle({1, 1, 7, 5}, noPen, filled);
                },
                R"(
........
.+++++..
.+++++..
.+++++..
........
........
)"},
        Drawing{"WidePenIsCentred",
                [](Canvas& c) {
                    c.rectangle({1, 1, 7, 5}, {.width = 2}, filled);
                },
                R"(
#######.
#######.
##+++##.
#######.
#######.
........
)"},
        Drawing{"InsideFrameStaysInside",
                [](Canvas& c) {
                    c.rectangle({0, 0, 8, 6}, {.style = Pen::Style::InsideFrame, .width = 2}, noBrush);
                },
                R"(
########
########
##....##
##....##
########
########
)"},
        Drawing{"EllipseIsEvenOnAllSides",
                [](Canvas& c) {
                    c.ellipse({0, 0, 8, 6}, {}, filled);
                },
                R"(
..####..
.#++++#.
#++++++#
#++++++#
.#++++#.
..####..
)"},
        Drawing{"RoundRectangleLosesItsCorners",
                [](Canvas& c) {
                    c.roundRectangle({0, 0, 8, 6}, {4, 4}, {}, filled);
                },
                R"(
.######.
#++++++#
#++++++#
#++++++#
#++++++#
.######.
)"},
        Drawing{"LinesLeaveOutTheirLastPoint",
                [](Canvas& c) {
                    c.line({0, 0}, {4, 0}, {});
                    c.line({7, 5}, {7, 2}, {});
                    c.line({0, 5}, {3, 2}, {});
                },
                R"(
####....
........
........
..#....#
.#.....#
#......#
)"},
        Drawing{"PolygonsThatCrossThemselvesHaveHoles",
                [](Canvas& c) {
                    const Point corners[] = {{0, 0}, {6, 0}, {6, 5}, {2, 5}, {2, 1}, {4, 1}, {4, 3}, {0, 3}};
                    c.polygon(corners, noPen, filled);
                },
                R"(
++++++..
++..++..
++..++..
..++++..
..++++..
........
)"},
        Drawing{"FramesAreOnePixelWide",
                [](Canvas& c) {
                    c.frameRect({2, 1, 6, 5}, filled);
                },
                R"(
........
..++++..
..+..+..
..+..+..
..++++..
........
)"},
        Drawing{"DotsLeaveGaps",
                [](Canvas& c) {
                    c.line({0, 1}, {8, 1}, {.style = Pen::Style::Dot});
                    c.line({0, 3}, {8, 3}, {.style = Pen::Style::Dot, .gaps = gray});
                },
                R"(
........
###...##
........
###+++##
........
........
)"},
        Drawing{"HatchesKeepTheirPlaceInTheImage",
                [](Canvas& c) {
                    const Brush hatch{
                        .style = Brush::Style::Hatch, .color = 0, .hatch = Brush::Hatch::Falling};
                    c.fillRect({0, 0, 4, 6}, hatch);
                    c.fillRect({4, 0, 8, 6}, hatch);
                },
                R"(
#.......
.#......
..#.....
...#....
....#...
.....#..
)"},
        Drawing{"ClipAndOriginComeBack",
                [](Canvas& c) {
                    c.save();
                    c.moveOrigin(2, 1);
                    Region allowed(Rect{0, 0, 4, 4});
                    allowed.remove({1, 1, 3, 3});
                    c.clip(allowed);
                    c.fillRect({-100, -100, 100, 100}, filled);
                    c.restore();
                    c.setPixel({0, 0}, 0);
                },
                R"(
#.......
..++++..
..+..+..
..+..+..
..++++..
........
)"},
        Drawing{"PicturesStretchAndStayTransparent",
                [](Canvas& c) {
                    const Image image{2, 2, {0xFF000000, 0, 0, 0xFF000000}};
                    c.drawImage(image, image.bounds(), {0, 0, 4, 4});
                    c.drawImage(image, {5, 0});
                },
                R"(
##...#..
##....#.
..##....
..##....
........
........
)"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(RasterCanvas, RemovesInvertedMarksThatAreDrawnTwice) {
    RasterCanvas canvas({20, 20});
    canvas.ellipse({2, 2, 15, 18}, {}, {.color = 0x1234AB});
    const auto before = canvas.image().pixels;
    const auto marks = [&] {
        canvas.drawFocusRect({1, 1, 12, 9});
        canvas.drawFocusRect({3, 3, 4, 4});
        canvas.invertRect({2, 2, 30, 4});
    };
    marks();
    EXPECT_NE(canvas.image().pixels, before);
    marks();
    EXPECT_EQ(canvas.image().pixels, before);
}

TEST(RasterCanvas, DrawsSmoothAndRotatedText) {
    const char16_t text[] = u"l";
    const auto drawnArea = [&](int escapement) {
        const RealFont& font = *shrFontCreate({.height = -40, .escapement = escapement, .face = u"Arial"});
        const Glyph glyph{.index = font.glyph('l').index, .textLength = 1};
        RasterCanvas canvas({100, 100});
        canvas.moveOrigin(25, 25);
        canvas.drawGlyphs({25, 25}, {&font, {&glyph, 1}, text}, 0);
        Rect area;
        for (int y = 0; y < 100; ++y) {
            for (int x = 0; x < 100; ++x) {
                if (colorOf(canvas.image().at(x, y)) != white) area = unite(area, {x, y, x + 1, y + 1});
            }
        }
        return area;
    };
    const Rect upright = drawnArea(0);
    EXPECT_GT(upright.height(), 4 * upright.width());
    EXPECT_EQ(upright.bottom, 50);
    const Rect turned = drawnArea(900);  // upwards: the letter is rotated, and to the left of the start
    EXPECT_EQ(turned.width(), upright.height());
    EXPECT_EQ(turned.right, 50);
    EXPECT_LE(turned.bottom, 50);
}

TEST(RasterCanvas, AcceptsAnyCoordinates) {
    const int edges[] = {INT_MIN, -1, 0, 3, INT_MAX};
    const Image image{1, 1, {0xFF000000}};
    for (Size size : {Size{0, 0}, Size{-5, 3}, Size{4, 4}}) {
        RasterCanvas canvas(size);
        canvas.moveOrigin(1000, -1000);
        for (int a : edges) {
            for (int b : edges) {
                const Rect box{a, b, b, a};
                const Point corners[] = {{a, b}, {b, a}, {b, b}};
                for (int width : {INT_MIN, 1, 2, INT_MAX}) {
                    const Pen pen{.width = width};
                    canvas.rectangle(box, pen, filled);
                    canvas.ellipse(box, pen, filled);
                    canvas.roundRectangle({a, a, b, b}, {a, b}, pen, filled);
                    canvas.polygon(corners, pen, filled);
                }
                canvas.rectangle({a, a, b, b}, {.style = Pen::Style::Dash}, noBrush);
                canvas.ellipse({a, a, b, b}, {.style = Pen::Style::Dash}, noBrush);
                canvas.frameRect({a, a, b, b}, filled);
                canvas.drawFocusRect({a, a, b, b});
                canvas.drawImage(image, {a, a, b, b}, {a, a, b, b});
                canvas.drawImage(image, image.bounds(), {a, a, b, b});
            }
        }
    }
}

}  // namespace
}  // namespace rowvane
