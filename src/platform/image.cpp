#include "platform/image.h"

#include <png.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace rowvane {

void makeTransparent(Image& image, Color color) {
    std::ranges::replace(image.pixels, pixelOf(color), 0u);
}

Status writePng(const Image& image, const std::string& path) {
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
    if (png_image_write_to_file(&png, path.c_str(), 0, bytes.data(), 0, nullptr)) return ok();
    return Error{errno ? errno : EIO, std::u16string(png.message, png.message + std::strlen(png.message))};
}

}  // namespace rowvane
