#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/draw/pixel_memory.h"
#include "platform/result.h"

namespace rowvane {

using Color = std::uint32_t;  // 0x00bbggrr

// Pixels from the top left, 0xAARRGGBB, colours not multiplied by their opacity.
struct Image {
    int width = 0;
    int height = 0;
    Pixels pixels;

    Rect bounds() const { return {0, 0, width, height}; }
    std::uint32_t& at(int x, int y) { return pixels[static_cast<std::size_t>(y) * width + x]; }
    std::uint32_t at(int x, int y) const { return pixels[static_cast<std::size_t>(y) * width + x]; }
};

// An opaque pixel of this colour, and the colour of a pixel.
constexpr std::uint32_t pixelOf(Color color) {
    return 0xFF000000 | (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr Color colorOf(std::uint32_t pixel) {
    return pixelOf(pixel) & 0xFFFFFF;
}

// Pixels of this colour become transparent.
void makeTransparent(Image& image, Color color);

// A picture from the content of a BMP, PNG, JPEG, GIF or ICO file; none when it is broken or of another kind.
std::optional<Image> readImage(std::string_view bytes);

// One of the pictures that make an animation.
struct ImageFrame {
    Image image;
    std::uint32_t duration = 0;  // in milliseconds
};
// All that a file holds, of most files one; none as above. Long animations are cut.
std::vector<ImageFrame> readFrames(std::string_view bytes);

// The content of a PNG file.
Result<std::string> encodePng(const Image&);

}  // namespace rowvane
