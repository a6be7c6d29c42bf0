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

// Pixels in rows from top to bottom, as 0xAARRGGBB. The colors aren't multiplied by the opacity.
struct Image {
    int width = 0;
    int height = 0;
    Pixels pixels;

    Rect bounds() const { return {0, 0, width, height}; }
    std::uint32_t& at(int x, int y) { return pixels[static_cast<std::size_t>(y) * width + x]; }
    std::uint32_t at(int x, int y) const { return pixels[static_cast<std::size_t>(y) * width + x]; }
};

// Convert a color to an opaque pixel, and a pixel to its color.
constexpr std::uint32_t pixelOf(Color color) {
    return 0xFF000000 | (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr Color colorOf(std::uint32_t pixel) {
    return pixelOf(pixel) & 0xFFFFFF;
}

// Makes all pixels of this color transparent.
void makeTransparent(Image& image, Color color);

// Reads a BMP, PNG, JPEG, GIF or ICO file. Returns nullopt if the file is damaged or has another format.
std::optional<Image> readImage(std::string_view bytes);

// One picture of an animation.
struct ImageFrame {
    Image image;
    std::uint32_t duration = 0;  // in milliseconds
};
// Reads all pictures of a file. Most files have only one. Returns nothing if the file can't be read. Long
// animations are truncated.
std::vector<ImageFrame> readFrames(std::string_view bytes);

// Returns the content of a PNG file.
Result<std::string> encodePng(const Image&);

}  // namespace rowvane
