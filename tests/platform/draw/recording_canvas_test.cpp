#include <gtest/gtest.h>

#include "platform/draw/measuring_canvas.h"
#include "platform/draw/raster_canvas.h"
#include "tests/support/recording_canvas.h"

namespace rowvane {
namespace {

void drawEverything(Canvas& canvas) {
    const RealFont& font = *shrFontCreate({.height = -12, .weight = 700, .face = u"Arial"});
    const Glyph glyphs[] = {{font.glyph('b').index, 0, 0, 1, 1}, {font.glyph('c').index, 7, 0, 2, 1}};
    canvas.fillRect({0, 0, 20, 20}, {.color = 0x00FF00});
    {
        CanvasState state(canvas);
        canvas.moveOrigin(10, 5);
        canvas.clip(Rect{0, 0, 30, 30});
        canvas.rectangle({0, 0, 20, 20}, {.style = Pen::Style::Dot, .color = 0xFF}, noBrush);
        canvas.drawGlyphs({2, 15}, {&font, glyphs, u"abcd"}, 0xFF0000);
    }
    canvas.line({0, 0}, {9, 9}, {.width = 3});
    canvas.ellipse({1, 1, 9, 9}, noPen, {.style = Brush::Style::Hatch, .color = 0});
    canvas.roundRectangle({20, 20, 40, 40}, {5, 6}, {}, {});
    canvas.invertRect({0, 0, 5, 5});
    canvas.drawFocusRect({0, 0, 9, 9});
    canvas.drawImage({1, 1, {0xFF123456}}, {0, 0, 1, 1}, {30, 0, 33, 3});
}

TEST(RecordingCanvas, DescribesWhatWasDrawn) {
    RecordingCanvas record;
    drawEverything(record);
    EXPECT_EQ(record.describe(), R"(fill 0,0 20,20 brush #00FF00
  clip 10,5 40,35
  rectangle 10,5 30,25 pen #FF0000 dot
  text 12,20 "bc" Arial 12 bold #0000FF
line 0,0 9,9 pen #000000 width 3
ellipse 1,1 9,9 brush #000000 hatch 0
round 20,20 40,40 corner 5x6 pen #000000 brush #FFFFFF
invert 0,0 5,5
focus 0,0 9,9
image 30,0 33,3 of 1x1
)");
}

TEST(RecordingCanvas, DrawsTheSameAgain) {
    RasterCanvas direct({50, 50}), replayed({50, 50});
    drawEverything(direct);
    RecordingCanvas record;
    drawEverything(record);
    record.replay(replayed);
    EXPECT_EQ(replayed.image().pixels, direct.image().pixels);
}

TEST(MeasuringCanvas, HasResolutionAndFontsOnly) {
    MeasuringCanvas canvas(FontSource::MeasuringOnly, {.dotsPerInchX = 600});
    drawEverything(canvas);
    EXPECT_EQ(canvas.device().dotsPerInchX, 600);
    EXPECT_EQ(canvas.fontSource(), FontSource::MeasuringOnly);
}

}  // namespace
}  // namespace rowvane
