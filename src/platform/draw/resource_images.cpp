/*
 * Builds small pictures from text drawings in the source and hands them out by number. The first
 * call of resourceImage runs drawAll, which fills a map in three steps: a checkerboard under two
 * numbers, then the text drawings, then the pictures made by turning a finished one upside down.
 * The last step reads what the second one stored, so their order matters. pixelFor turns each
 * character of a drawing into a pixel. After that the map no longer changes, and later calls only
 * search it.
 */
#include "platform/draw/resource_images.h"

#include <map>

namespace rowvane {

namespace {

// The characters of the drawings and their colors. "." is transparent.
constexpr struct {
    // Each sign should occur once, because the search in pixelFor stops at the first match.
    char sign;
    // The highest byte is the opacity, followed by red, green and blue. All entries here are fully
    // opaque.
    std::uint32_t pixel;
} colors[] = {
    {'#', 0xFF000000}, {'w', 0xFFFFFFFF}, {'l', 0xFFC0C0C0}, {'g', 0xFF808080}, {'b', 0xFF1F3F8F},
    {'c', 0xFFC8E4F8}, {'r', 0xFFC02020}, {'y', 0xFFFFD050}, {'n', 0xFF20802F},
};

// Width and height of a drawing in characters. The index calculation in drawAll and the loop that
// turns pictures upside down both depend on it.
constexpr int side = 16;

constexpr struct {
    // Must be unique among the drawings: drawAll appends pixels to the image with this number, so
    // a second drawing with the same one would add its pixels behind the first. It must also
    // differ from 1 and 2, which hold the checkerboard.
    int id;
    // Each character becomes a square of this many pixels per side. With 3, the 16 by 16
    // characters give an image of 48 by 48 pixels.
    int scale;
    // The compiler joins the quoted rows into one string without separators, so row 2 starts at
    // character 32. Every row needs exactly 16 characters: one too few would shift all later rows
    // by one place, and the last pixel would be read from the terminating zero.
    const char* pixels;
} drawings[] = {
    // clang-format off
    {10, 1,  // hand
     "................"
     "................"
     "................"
     "......####......"
     ".....#ww#......."
     "....#ww#########"
     "..###www#wwwwww#"
     "..#wwwwww#######"
     "..#wwwww#www#..."
     "..#wwwwww####..."
     "..#wwwww#ww#...."
     "..###wwww##....."
     "....######......"
     "................"
     "................"
     "................"},
    {200, 1,  // retrieve
     "................"
     ".......nn......."
     ".......nn......."
     ".......nn......."
     "....nnnnnnnn...."
     ".....nnnnnn....."
     "......nnnn......"
     ".......nn......."
     "................"
     ".##############."
     ".#bbbb#bbbb#bb#."
     ".##############."
     ".#wwww#wwww#ww#."
     ".##############."
     ".#wwww#wwww#ww#."
     ".##############."},
    {201, 1,  // cancel
     "................"
     "................"
     "..rr........rr.."
     "..rrr......rrr.."
     "...rrr....rrr..."
     "....rrr..rrr...."
     ".....rrrrrr....."
     "......rrrr......"
     "......rrrr......"
     ".....rrrrrr....."
     "....rrr..rrr...."
     "...rrr....rrr..."
     "..rrr......rrr.."
     "..rr........rr.."
     "................"
     "................"},
    {202, 1,  // next page
     "................"
     "................"
     "...bb......bb..."
     "...bbb....bbb..."
     "....bbb..bbb...."
     ".....bbbbbb....."
     "......bbbb......"
     ".......bb......."
     "...bb......bb..."
     "...bbb....bbb..."
     "....bbb..bbb...."
     ".....bbbbbb....."
     "......bbbb......"
     ".......bb......."
     "................"
     "................"},
    {204, 1,  // first row
     "................"
     "................"
     "..bbbbbbbbbbbb.."
     "..bbbbbbbbbbbb.."
     "................"
     ".......bb......."
     "......bbbb......"
     ".....bbbbbb....."
     "....bbbbbbbb...."
     "...bbbbbbbbbb..."
     "..bbbbbbbbbbbb.."
     "................"
     "................"
     "................"
     "................"
     "................"},
    {206, 1,  // sort
     "................"
     "...bb......rr..."
     "..bbbb.....rr..."
     ".bb..bb....rr..."
     ".bb..bb....rr..."
     ".bbbbbb....rr..."
     ".bb..bb....rr..."
     "................"
     ".rrrrrr....rr..."
     "....rr.....rr..."
     "...rr......rr..."
     "..rr....rrrrrrrr"
     ".rr......rrrrrr."
     ".rrrrrr...rrrr.."
     "...........rr..."
     "................"},
    {207, 1,  // filter
     "................"
     "................"
     ".##############."
     ".#yyyyyyyyyyyy#."
     "..#yyyyyyyyyy#.."
     "...#yyyyyyyy#..."
     "....#yyyyyy#...."
     ".....#yyyy#....."
     "......#yy#......"
     "......#yy#......"
     "......#yy#......"
     "......#yy#......"
     "......#y#......."
     "......##........"
     "................"
     "................"},
    {208, 1,  // delete row
     "................"
     ".##############."
     ".#wwww#wwww#ww#."
     ".##############."
     ".#llll#llll#ll#."
     ".##############."
     ".#wwww#wwww#ww#."
     ".##############."
     "................"
     "....rr....rr...."
     ".....rr..rr....."
     "......rrrr......"
     "......rrrr......"
     ".....rr..rr....."
     "....rr....rr...."
     "................"},
    {209, 1,  // append row
     "................"
     ".##############."
     ".#wwww#wwww#ww#."
     ".##############."
     ".#wwww#wwww#ww#."
     ".##############."
     ".#yyyy#yyyy#yy#."
     ".##############."
     "................"
     ".......nn......."
     ".......nn......."
     "....nnnnnnnn...."
     "....nnnnnnnn...."
     ".......nn......."
     ".......nn......."
     "................"},
    {210, 1,  // insert row
     "................"
     ".##############."
     ".#wwww#wwww#ww#."
     ".##############."
     ".#yyyy#yyyy#yy#."
     ".##############."
     ".#wwww#wwww#ww#."
     ".##############."
     "................"
     ".......nn......."
     ".......nn......."
     "....nnnnnnnn...."
     "....nnnnnnnn...."
     ".......nn......."
     ".......nn......."
     "................"},
    {211, 1,  // update
     "................"
     ".......nn......."
     "......nnnn......"
     ".....nnnnnn....."
     "....nnnnnnnn...."
     ".......nn......."
     ".......nn......."
     "....########...."
     "..##yyyyyyyy##.."
     "..#y########y#.."
     "..##yyyyyyyy##.."
     "..#yyyyyyyyyy#.."
     "..#yyyyyyyyyy#.."
     "..##yyyyyyyy##.."
     "....########...."
     "................"},
    {212, 1,  // save rows as
     "................"
     ".##############."
     ".#bb#wwwwww#bb#."
     ".#bb#wwwwww#bb#."
     ".#bb#wwwwww#bb#."
     ".#bb#wwwwww#bb#."
     ".#bb########bb#."
     ".#bbbbbbbbbbbb#."
     ".#bbbbbbbbbbbb#."
     ".#bb########bb#."
     ".#bb#ll##ll#bb#."
     ".#bb#ll##ll#bb#."
     ".#bb#ll##ll#bb#."
     "..#############."
     "................"
     "................"},
    {213, 1,  // print
     "................"
     "....#########..."
     "....#wwwwwww#..."
     "....#wgggggw#..."
     "....#wwwwwww#..."
     "....#wgggggw#..."
     "..#############."
     ".#lllllllllll##."
     ".#llllllllnnl##."
     ".#lllllllllll##."
     ".##############."
     "..#wwwwwwwww#..."
     "..#wgggggggw#..."
     "..#wwwwwwwww#..."
     "..###########..."
     "................"},
    {214, 1,  // print preview
     "................"
     ".#########......"
     ".#wwwwwww##....."
     ".#wgggggw###...."
     ".#wwwwwwwww#...."
     ".#wgggg####....."
     ".#wwww#cccc#...."
     ".#wgg#cccccc#..."
     ".#www#cccccc#..."
     ".#wgg#cccccc#..."
     ".#www#cccccc#..."
     ".#wwww#cccc##..."
     ".#wwwww####yy#.."
     ".###########yy#."
     ".............yy#"
     "..............#."},
    {215, 3,  // preview rulers
     "################"
     "#yyyyyyyyyyyyyy#"
     "#y#y#y#y#y#y#yy#"
     "#y#yyy#yyy#yyyy#"
     "#yy#############"
     "#y##wwwwwwwwww#."
     "#yy#wwwwwwwwww#."
     "#y##wggggggggw#."
     "#yy#wwwwwwwwww#."
     "#y##wggggggggw#."
     "#yy#wwwwwwwwww#."
     "#y##wggggggggw#."
     "#yy#wwwwwwwwww#."
     "#yy#wwwwwwwwww#."
     "################"
     "................"},
    {216, 1,  // query mode
     "................"
     ".....bbbbbb....."
     "....bbbbbbbb...."
     "...bbb....bbb..."
     "...bbb....bbb..."
     "..........bbb..."
     ".........bbb...."
     "........bbb....."
     ".......bbb......"
     ".......bb......."
     ".......bb......."
     "................"
     ".......bb......."
     ".......bb......."
     "................"
     "................"},
    {217, 1,  // query sort
     "................"
     "..bbbb......rr.."
     ".bb..bb.....rr.."
     ".bb..bb.....rr.."
     ".....bb.....rr.."
     "....bb......rr.."
     "...bb.......rr.."
     "...bb.......rr.."
     "............rr.."
     "...bb.......rr.."
     "...bb.......rr.."
     ".........rrrrrrr"
     "..........rrrrr."
     "...........rrr.."
     "............r..."
     "................"},
    {218, 1,  // query clear
     "................"
     "..bbbb.........."
     ".bb..bb........."
     ".bb..bb........."
     ".....bb........."
     "....bb.........."
     "...bb...rr....rr"
     "...bb...rrr..rrr"
     ".........rrrrrr."
     "...bb.....rrrr.."
     "...bb.....rrrr.."
     ".........rrrrrr."
     "........rrr..rrr"
     "........rr....rr"
     "................"
     "................"},
    // clang-format on
};

// Pictures that are another picture upside down.
constexpr struct {
    int id;
    // Must be the number of a drawing with scale 1, because the loop that turns it over covers
    // only 16 by 16 pixels.
    int original;
} reflections[] = {
    {203, 202},  // previous page
    {205, 204},  // last row
};

// Searches the color table from the start. For example, 'b' gives 0xFF1F3F8F.
std::uint32_t pixelFor(char sign) {
    for (const auto& color : colors) {
        if (color.sign == sign) return color.pixel;
    }
    // The dot has no table entry and ends here, with opacity zero. So does a mistyped sign, which
    // leaves a transparent pixel instead of an error.
    return 0;
}

std::map<int, Image> drawAll() {
    std::map<int, Image> images;
    // A checkerboard pattern.
    images[1] = images[2] = {2, 2, {0xFF000000, 0xFFFFFFFF, 0xFFFFFFFF, 0xFF000000}};
    for (const auto& drawing : drawings) {
        // Creates the image on first access. The loops below rely on its pixel list being empty,
        // since they only append.
        Image& image = images[drawing.id];
        image.width = image.height = side * drawing.scale;
        // Rows are the outer loop because the pixels are stored row by row, from the top left.
        for (int y = 0; y < image.height; ++y) {
            for (int x = 0; x < image.width; ++x) {
                // The integer divisions map a block of pixels to one character. With scale 3, the
                // pixel at x 7, y 4 reads row 4 / 3 = 1 and column 7 / 3 = 2, which is character 1
                // * 16 + 2 = 18. Dividing y before multiplying by the side is essential, as it
                // drops the remainder within the block.
                image.pixels.push_back(
                    pixelFor(drawing.pixels[y / drawing.scale * side + x / drawing.scale]));
            }
        }
    }
    for (const auto& reflection : reflections) {
        // This reference stays valid when the next line adds an entry, because a std::map doesn't
        // move its elements.
        const Image& original = images[reflection.original];
        // Copying the original first gives the new image its size and a full pixel list, so the
        // loop can simply overwrite each pixel.
        Image& image = images[reflection.id] = original;
        for (int y = 0; y < side; ++y) {
            // Swaps top and bottom but keeps left and right. Picture 204 has its bar in rows 2 and
            // 3; in 205 it is in rows 13 and 12. It reads from the original, not from the copy,
            // whose upper rows are already overwritten when the lower ones are filled.
            for (int x = 0; x < side; ++x) image.at(x, y) = original.at(x, side - 1 - y);
        }
    }
    return images;
}

}  // namespace

// The reference stays valid until the program's static objects are destroyed, so callers needn't
// copy the image.
const Image& resourceImage(int id) {
    // Drawn once, on the first call. C++ makes other threads wait until this initialization is
    // complete.
    static const std::map<int, Image> images = drawAll();
    static const Image none;
    const auto found = images.find(id);
    // An unknown number gives a shared default image, not an error. The search uses find because
    // the map is const and operator[] would insert an entry.
    return found == images.end() ? none : found->second;
}

}  // namespace rowvane
