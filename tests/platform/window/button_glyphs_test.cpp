#include "platform/window/button_glyphs.h"

#include <gtest/gtest.h>

#include <set>

#include "platform/draw/picture.h"
#include "platform/draw/raster_canvas.h"
#include "platform/draw/resource_images.h"
#include "tests/support/source_folder.h"

namespace rowvane {
namespace {

TEST(ButtonGlyphs, LookDifferentInEveryState) {
    std::set<Pixels> seen;
    for (ButtonGlyph kind : {ButtonGlyph::CheckBox, ButtonGlyph::RadioButton}) {
        for (GlyphStyle look : {GlyphStyle::Flat, GlyphStyle::Sunken}) {
            for (GlyphState state : {GlyphState::Off, GlyphState::On, GlyphState::Third}) {
                RasterCanvas canvas({13, 13});
                shrDrawButtonGlyph(canvas, {}, kind, state, look);
                seen.insert(canvas.image().pixels);
            }
        }
    }
    EXPECT_EQ(seen.size(), 12u);
}

TEST(ButtonGlyphs, StayWithinTheirRectangle) {
    for (const Rect& strip :
         {Rect{10, 10, 26, 30}, Rect{10, 10, 26, 12}, Rect{10, 10, 11, 11}, Rect{9, 9, 5, 5}}) {
        RasterCanvas canvas({40, 40}, 0);
        shrSpinDrawButtons(canvas, strip, 0xFF);
        shrCalendarDrawButton(canvas, strip, 0xFF);
        shrDrawDisabledArea(canvas, strip);
        for (int y = 0; y < 40; ++y) {
            for (int x = 0; x < 40; ++x) {
                ASSERT_TRUE(strip.contains({x, y}) || colorOf(canvas.image().at(x, y)) == 0) << x << ',' << y;
            }
        }
    }
}

TEST(ResourceImages, HaveOneForEachButtonAction) {
    for (int id = 200; id <= 218; ++id) {
        const int side = id == 215 ? 48 : 16;
        EXPECT_EQ(resourceImage(id).bounds(), (Rect{0, 0, side, side})) << id;
    }
    EXPECT_TRUE(resourceImage(219).pixels.empty());
}

const std::u16string photo = [](std::string_view path) {
    return std::u16string(path.begin(), path.end());
}(sourceFolder() + "/tests/platform/draw/pictures/palette.png");

TEST(Picture, FillsTheRequestedSize) {
    const auto picture = shrPictureLoad({.name = photo, .size = {7, 5}, .transparentColor = 0xFFFFFF});
    ASSERT_TRUE(picture);
    RasterCanvas canvas({12, 12}, 0x010203);
    shrPictureDraw(canvas, *picture, {2, 3});
    Rect touched;
    for (int y = 0; y < 12; ++y) {
        for (int x = 0; x < 12; ++x) {
            if (colorOf(canvas.image().at(x, y)) != 0x010203) touched = unite(touched, {x, y, x + 1, y + 1});
        }
    }
    EXPECT_EQ(touched, (Rect{2, 3, 9, 8}));
}

TEST(Picture, IsRotatedClockwise) {
    const auto upright = shrPictureLoad({.name = photo});
    const auto turned = shrPictureLoad({.name = photo, .rotation = 90});
    ASSERT_TRUE(upright && turned);
    EXPECT_EQ(turned->size(), (Size{10, 21}));
    EXPECT_EQ(turned->image().at(9, 3), upright->image().at(3, 0));
    EXPECT_EQ(shrPictureLoad({.name = photo, .rotation = -90})->image().at(0, 20), upright->image().at(0, 0));
}

TEST(Picture, IsNullWithoutAFileOrAWebResponse) {
    EXPECT_FALSE(shrPictureLoad({.name = u""}));
    EXPECT_FALSE(shrPictureLoad({.name = u"/no/such/picture.png"}));
    EXPECT_FALSE(shrPictureLoad({.name = u"/"}));
    EXPECT_FALSE(shrPictureLoad({.name = u"https://example.org/a.png"}));
    EXPECT_FALSE(
        shrPictureLoad({.name = u"https://example.org/a.png", .webLoad = [](auto) { return "no"; }}));
}

TEST(Picture, FitsIntoAButtonWithItsProportions) {
    const Image square{2, 2, Pixels(4, 0xFF000000)};
    const Image fitted = shrBitmapFitToRect(square, {7, 5});
    ASSERT_EQ(fitted.bounds(), (Rect{0, 0, 7, 5}));
    EXPECT_EQ(fitted.at(0, 0), 0u);
    EXPECT_EQ(fitted.at(1, 0), 0xFF000000);
    EXPECT_EQ(fitted.at(4, 3), 0xFF000000);
    EXPECT_EQ(fitted.at(5, 3), 0u);
    EXPECT_EQ(shrBitmapFitToRect(square, {1, 9}).at(0, 4), 0xFF000000);
    EXPECT_TRUE(shrBitmapFitToRect(square, {-1, 9}).pixels.empty());
}

}  // namespace
}  // namespace rowvane
