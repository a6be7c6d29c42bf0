#include "platform/draw/image.h"

#include <png.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace rowvane {

void makeTransparent(Image& image, Color color) {
    std::ranges::replace(image.pixels, pixelOf(color), 0u);
}

Result<std::string> encodePng(const Image& image) {
    if (image.width <= 0 || image.height <= 0) return Error{EINVAL, u"An empty picture can't be stored."};
    std::vector<std::uint8_t> bytes;
    bytes.reserve(image.pixels.size() * 4);
    for (std::uint32_t pixel : image.pixels) {
        for (int shift : {16, 8, 0, 24}) bytes.push_back(static_cast<std::uint8_t>(pixel >> shift));
    }
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = static_cast<png_uint_32>(image.width);
    png.height = static_cast<png_uint_32>(image.height);
    png.format = PNG_FORMAT_RGBA;
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
    std::string encoded(size, '\0');
    if (!png_image_write_to_memory(&png, encoded.data(), &size, 0, bytes.data(), 0, nullptr))
        return Error{EIO, std::u16string(png.message, png.message + std::strlen(png.message))};
    encoded.resize(size);
    return encoded;
}

}  // namespace rowvane
