/*
 * Compares drawings in a PDF with the same drawings on a raster canvas. Each scene is a function
 * that knows only a Canvas, so identical calls reach both sides. The PDF is written to a temporary
 * file, converted to pixels by the program pdftoppm and read back through a pipe. Both tests run
 * for each scene, one at the size of the screen and one at twice that size, and tolerate a limited
 * number of clearly different pixels.
 */
#include "platform/print/pdf_document.h"

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/draw/raster_canvas.h"
#include "platform/draw/text_layout.h"
#include "tests/support/source_folder.h"

namespace rowvane {

namespace {

constexpr Size pageSize{300, 200};
// At 96 units per inch, 300 by 200 units are 225 by 150 points. Converted at 96 pixels per inch,
// the page has 300 by 200 pixels again, so both images can be compared directly.
constexpr PageFormat format{.resolution = 96, .width = pageSize.width, .height = pageSize.height};

// Returns the page as a PDF viewer shows it, with `scale` pixels for each pixel of the canvas.
Image render(void (*draw)(Canvas&), int scale = 1) {
    const auto file = std::filesystem::temp_directory_path() / ("rowvane-pdf-" + std::to_string(getpid()));
    PdfDocument document;
    EXPECT_TRUE(document.open(file.string(), u"Test"));
    draw(document.beginPage(format));
    EXPECT_TRUE(document.endPage());
    EXPECT_TRUE(document.close());

    const std::string command = "pdftoppm -r " + std::to_string(96 * scale) + " '" + file.string() + "'";
    std::FILE* pipe = popen(command.c_str(), "r");
    Image image;
    EXPECT_EQ(std::fscanf(pipe, "P6 %d %d 255", &image.width, &image.height), 2);
    // The single blank after 255 ends the header. A blank in the format of fscanf would skip
    // further bytes too if the first pixels happened to look like white space.
    std::fgetc(pipe);
    for (int i = 0; i < image.width * image.height; ++i) {
        // The initial 255 moves up to the alpha byte: the bytes 12, 34 and 56 in hexadecimal give
        // 0xFF123456.
        std::uint32_t pixel = 255;
        for (int part = 0; part < 3; ++part)
            pixel = pixel << 8 | static_cast<unsigned>(std::fgetc(pipe) & 255);
        image.pixels.push_back(pixel);
    }
    pclose(pipe);
    std::filesystem::remove(file);
    return image;
}

// Returns the number of pixels that are clearly different.
int differences(const Image& a, const Image& b) {
    int count = 0;
    // Both images need the same size, which the callers assert beforehand.
    for (std::size_t i = 0; i < a.pixels.size(); ++i) {
        int distance = 0;
        for (int shift : {0, 8, 16})
            distance += std::abs(static_cast<int>(a.pixels[i] >> shift & 255) -
                                 static_cast<int>(b.pixels[i] >> shift & 255));
        // The sum of the three differences is at most 765, so a pixel counts from about half of
        // that. Black against the gray 0x808080 gives 3 * 128 = 384 and counts, whereas 0x7E7E7E
        // gives 378 and doesn't.
        count += distance > 380;
    }
    return count;
}

const Image& chessboard() {
    // Opaque blue and yellow lie above a transparent and an opaque black pixel, so lost
    // transparency or a swapped row or color is visible.
    static const Image image{2, 2, {0xFF0000FF, 0xFFFFFF00, 0x00000000, 0xFF000000}};
    return image;
}

// The file is read once, but each call changes the turn of the same object. A caller that keeps
// the photo beyond the next call must copy it.
const JpegFile& photo(ImageTurn turn) {
    static JpegFile file = [] {
        std::ostringstream content;
        content << std::ifstream(sourceFolder() + "/tests/platform/draw/pictures/photo.jpg", std::ios::binary)
                       .rdbuf();
        return JpegFile{std::move(content).str(), {32, 16}};
    }();
    file.turn = turn;
    return file;
}

struct Scene {
    const char* name;
    void (*draw)(Canvas&);
};

const Scene scenes[] = {
    {"Areas",
     [](Canvas& canvas) {
         canvas.fillRect({10, 20, 110, 60}, {.color = 0x0000FF});
         canvas.rectangle({120, 20, 200, 60}, {.color = 0xFF0000}, {.color = 0x00FF00});
         canvas.rectangle({210, 20, 290, 60}, noPen, {.color = 0x808080});
         canvas.rectangle({10, 100, 90, 150}, {.style = Pen::Style::InsideFrame, .width = 6}, noBrush);
         // This area crosses all three rectangles and the white gaps between them, so inversion
         // has to work on several backgrounds.
         canvas.invertRect({50, 10, 250, 40});
     }},
    {"Clips",
     [](Canvas& canvas) {
         canvas.save();
         canvas.moveOrigin(50, 30);
         Region region(Rect{0, 0, 60, 60});
         region.add(Rect{100, 0, 140, 100});
         canvas.clip(region);
         // With the moved origin, the bar covers y from 40 to 80 of the page, and the region
         // leaves x from 50 to 110 and from 150 to 190 of it.
         canvas.fillRect({-100, 10, 300, 50}, {.color = 0});
         canvas.restore();
         // This needs the restored state: with the origin still moved, the bar would start at y =
         // 220, below the page.
         canvas.fillRect({0, 190, 300, 200}, {.color = 0xFF});
     }},
    {"Curves",
     [](Canvas& canvas) {
         canvas.ellipse({10, 10, 140, 90}, {.color = 0}, {.color = 0xFFFF00});
         canvas.roundRectangle({150, 10, 290, 90}, {40, 40}, {.color = 0}, {.color = 0xFFFF00});
         // The lines of the star cross each other, so its middle depends on the fill rule.
         const Point star[] = {{40, 190}, {70, 100}, {100, 190}, {20, 130}, {120, 130}};
         canvas.polygon(star, noPen, {.color = 0xC00000});
         const Point corner[] = {{150, 190}, {150, 110}, {290, 110}};
         canvas.polyline(corner, {.width = 5, .color = 0x00C0});
     }},
    {"Pictures",
     [](Canvas& canvas) {
         canvas.fillRect({0, 0, 300, 100}, {.color = 0x40FF40});
         canvas.drawImage(chessboard(), {0, 0, 2, 2}, {10, 10, 110, 190});
         canvas.drawImage(chessboard(), {1, 0, 2, 1}, {120, 10, 200, 150});
         // On the green, the blue pixel gives 0x0000FF & 0x40FF40 = 0x000040. Below y = 100, the
         // white page leaves the colors of the picture as they are.
         canvas.drawImage(chessboard(), {0, 0, 2, 1}, {210, 10, 290, 150}, ImageMode::And);
     }},
    {"Photos",
     [](Canvas& canvas) {
         std::uint64_t number = 0;
         int left = 0;
         for (bool swaps : {false, true}) {
             for (bool mirrors : {false, true}) {
                 const ImageTurn turn{.swapsAxes = swaps, .mirrorsX = mirrors};
                 const JpegFile& file = photo(turn);
                 // The picture is passed in two forms, as pixels that are already turned and as
                 // the JPEG file with its turn. Both must look the same.
                 const auto image = std::make_shared<const Image>(turned(*readImage(file.bytes), turn));
                 canvas.drawFixedImage({image, number++, std::make_shared<const JpegFile>(file)},
                                       {left, 10, left + 2 * image->width, 10 + 2 * image->height});
                 // A photo is at most 2 * 32 = 64 wide, so the four don't overlap and fit into the
                 // width of 300.
                 left += 75;
             }
         }
     }},
    {"Texts",
     [](Canvas& canvas) {
         Font font;
         font.face = u"Arial";
         font.height = -40;
         const TextStyle style{.font = shrFontCreate(font).get(), .color = 0x800000};
         Rect place{10, 10, 290, 60};
         shrDrawText(canvas, style, u"Total 12", place, DT_RIGHT);
         // The font is 40 high but the rectangle only 30, so the text must be cut off.
         place = {10, 80, 100, 110};
         shrDrawText(canvas, style, u"clipped", place, 0);
         // The styles are simulated if the font has none, whatever was drawn before.
         canvas.line({110, 100}, {180, 100}, {.width = 16, .color = 0xC0C0C0});
         font.weight = 700;
         font.italic = true;
         place = {10, 130, 190, 190};
         shrDrawText(canvas, {.font = shrFontCreate(font).get()}, u"\u4E2D\u6587", place, 0);
         // The angle is in tenths of a degree, so this text runs upwards.
         font.escapement = 900;
         shrDrawTextLogFont(canvas, {.font = shrFontCreate(font).get()}, u"up", {200, 80, 290, 190},
                            TextPlace::Left);
     }},
};

}  // namespace

class PdfScene : public testing::TestWithParam<Scene> {};

TEST_P(PdfScene, LooksTheSameAsOnTheScreen) {
    RasterCanvas screen(pageSize);
    GetParam().draw(screen);
    const Image page = render(GetParam().draw);
    ASSERT_EQ(page.bounds(), screen.image().bounds());
    // Of 60,000 pixels, a few hundred are at edges, which viewers smooth.
    EXPECT_LE(differences(page, screen.image()), 400);
}

// Pages that are saved as pictures have the layout of a PDF, reduced in size.
TEST_P(PdfScene, LooksTheSameAsInAPicture) {
    RasterCanvas picture({2 * pageSize.width, 2 * pageSize.height}, 0xFFFFFF, format.facts(), 2);
    GetParam().draw(picture);
    const Image page = render(GetParam().draw, 2);
    ASSERT_EQ(page.bounds(), picture.image().bounds());
    // The images have four times as many pixels as in the test above, and so the limit is four
    // times 400.
    EXPECT_LE(differences(page, picture.image()), 1600);
}

// The names of the scenes become parts of test names, so they must be unique and may contain only
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(, PdfScene, testing::ValuesIn(scenes),
                         [](const auto& info) { return info.param.name; });

}  // namespace rowvane
