#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cmath>
#include <csetjmp>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "platform/deflate.h"
#include "platform/draw/image_formats.h"

namespace rowvane {

// --- Reading

namespace {

struct PngSource {
    std::string_view rest;
    bool isCutOff = false;
};

void readBytes(png_structp png, png_bytep target, std::size_t count) {
    auto& source = *static_cast<PngSource*>(png_get_io_ptr(png));
    if (source.rest.size() < count) {
        source.isCutOff = true;
        png_error(png, "cut off");
    }
    std::memcpy(target, source.rest.data(), count);
    source.rest.remove_prefix(count);
}

[[noreturn]] void leavePng(png_structp png, png_const_charp) {
    png_longjmp(png, 1);
}

// This function must not create objects with destructors, because errors leave it with longjmp.
bool decodePng(png_structp png, png_infop info, std::optional<Image>& image, std::vector<png_bytep>& rows) {
    if (setjmp(png_jmpbuf(png))) return false;
    png_read_info(png, info);
    image = imageOfSize(png_get_image_width(png, info), png_get_image_height(png, info));
    if (!image) return false;
    png_set_alpha_mode(png, PNG_ALPHA_PNG, PNG_DEFAULT_sRGB);
    png_set_expand(png);
    png_set_scale_16(png);
    png_set_gray_to_rgb(png);
    png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
    png_set_bgr(png);  // so that pixels are 0xAARRGGBB
    png_set_interlace_handling(png);
    png_read_update_info(png, info);
    if (png_get_rowbytes(png, info) != static_cast<std::size_t>(image->width) * 4) return false;
    rows.resize(static_cast<std::size_t>(image->height));
    for (int y = 0; y < image->height; ++y)
        rows[static_cast<std::size_t>(y)] = reinterpret_cast<png_bytep>(&image->at(0, y));
    png_read_image(png, rows.data());
    return true;
}

}  // namespace

std::optional<Image> readPng(std::string_view bytes) {
    PngSource source{bytes};
    std::optional<Image> image;
    std::vector<png_bytep> rows;
    const auto ignore = [](png_structp, png_const_charp) {};
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, leavePng, ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    bool isComplete = false;
    if (info) {
        png_set_read_fn(png, &source, readBytes);
        png_set_compression_buffer_size(png, 1024);  // so that more rows of a truncated file can be read
        isComplete = decodePng(png, info, image, rows);
    }
    png_destroy_read_struct(&png, &info, nullptr);
    // Show the first part of a truncated file.
    if (!isComplete && !(source.isCutOff && !rows.empty())) image.reset();
    return image;
}

// --- Writing

namespace {

constexpr int packingLevel = 2;  // the highest level makes pages at most a fifth smaller

void appendNumber32(std::string& target, std::uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) target += static_cast<char>(value >> shift);
}

void appendChunk(std::string& target, std::string_view kind, std::string_view content) {
    appendNumber32(target, static_cast<std::uint32_t>(content.size()));
    const std::size_t start = target.size();
    target += kind;
    target += content;
    const auto* checked = reinterpret_cast<const Bytef*>(target.data() + start);
    appendNumber32(target,
                   static_cast<std::uint32_t>(crc32(0, checked, static_cast<uInt>(target.size() - start))));
}

// The colors of a page with few colors. The index of each is its position in the order of their first
// occurrence.
class Palette {
 public:
    static constexpr std::size_t most = 256;

    // Returns false if there are too many colors.
    bool add(std::uint32_t pixel) {
        std::size_t slot = slotOf(pixel);
        for (; used_[slot]; slot = (slot + 1) % slots)
            if (pixels_[slot] == pixel) return true;
        if (colors_.size() == most) return false;
        used_[slot] = true;
        pixels_[slot] = pixel;
        places_[slot] = static_cast<std::uint8_t>(colors_.size());
        colors_.push_back(pixel);
        return true;
    }
    std::uint8_t placeOf(std::uint32_t pixel) const {
        std::size_t slot = slotOf(pixel);
        while (pixels_[slot] != pixel) slot = (slot + 1) % slots;
        return places_[slot];
    }
    const std::vector<std::uint32_t>& colors() const { return colors_; }

 private:
    static constexpr std::size_t slots = 1024;
    static std::size_t slotOf(std::uint32_t pixel) { return (pixel * 0x9E3779B1u) >> 22; }

    std::array<bool, slots> used_{};
    std::array<std::uint32_t, slots> pixels_{};
    std::array<std::uint8_t, slots> places_{};
    std::vector<std::uint32_t> colors_;
};

// Writes a row in the format of the file: a byte for the filter type, then the pixels.
using WriteRow = std::function<void(std::size_t y, std::uint8_t* row)>;

// Compresses large pictures in parts on all cores. The division doesn't depend on the number of cores, so the
// result is always the same.
std::string packPicture(std::size_t height, std::size_t rowSize, const WriteRow& write) {
    constexpr std::size_t partSize = 200'000;
    const std::size_t rowsInPart = std::clamp<std::size_t>(partSize / rowSize, 1, height);
    return packParts((height + rowsInPart - 1) / rowsInPart, packingLevel, [&](std::size_t part) {
        const std::size_t first = part * rowsInPart, end = std::min(first + rowsInPart, height);
        std::string rows((end - first) * rowSize, '\0');
        for (std::size_t y = first; y < end; ++y)
            write(y, reinterpret_cast<std::uint8_t*>(&rows[(y - first) * rowSize]));
        return rows;
    });
}

std::string packPlaces(const Image& image, const Palette& palette) {
    const auto width = static_cast<std::size_t>(image.width);
    return packPicture(static_cast<std::size_t>(image.height), width + 1,
                       [&](std::size_t y, std::uint8_t* row) {
                           row[0] = 0;  // no filter
                           const std::uint32_t* pixel = &image.pixels[y * width];
                           std::uint32_t known = *pixel;
                           std::uint8_t place = palette.placeOf(known);
                           for (std::size_t x = 1; x <= width; ++x, ++pixel) {
                               if (*pixel != known) place = palette.placeOf(known = *pixel);
                               row[x] = place;
                           }
                       });
}

std::string packColors(const Image& image, bool isOpaque) {
    constexpr std::uint8_t asTheyAre = 0, fromThoseBefore = 1;
    const std::size_t step = isOpaque ? 3 : 4;
    const auto width = static_cast<std::size_t>(image.width);
    const auto writeRow = [&](std::size_t y, std::uint8_t* row) {
        const std::uint32_t* pixels = &image.pixels[y * width];
        // Areas of one color are compressed best without a filter, photographs as differences between
        // adjacent pixels.
        std::size_t changes = 0;
        for (std::size_t x = 1; x < width; ++x) changes += pixels[x] != pixels[x - 1];
        row[0] = changes > width / 2 ? fromThoseBefore : asTheyAre;
        std::uint8_t* next = row + 1;
        std::uint32_t before = 0;
        for (std::size_t x = 0; x < width; ++x, next += step) {
            for (std::size_t part = 0; part < step; ++part) {
                constexpr int shifts[] = {16, 8, 0, 24};
                next[part] =
                    static_cast<std::uint8_t>((pixels[x] >> shifts[part]) - (before >> shifts[part]));
            }
            if (row[0]) before = pixels[x];
        }
    };
    return packPicture(static_cast<std::size_t>(image.height), width * step + 1, writeRow);
}

}  // namespace

Result<std::string> encodePng(const Image& image) {
    return encodePng(image, 0);
}

Result<std::string> encodePng(const Image& image, int dotsPerInch) {
    if (image.width <= 0 || image.height <= 0) return Error{EINVAL, u"An empty picture can't be stored."};
    std::uint32_t common = ~0U;
    for (std::uint32_t pixel : image.pixels) common &= pixel;
    const bool isOpaque = common >> 24 == 255;
    bool hasFewColors = true;
    Palette palette;
    std::uint32_t known = ~image.pixels.front();
    for (std::uint32_t pixel : image.pixels) {
        if (pixel == known) continue;
        known = pixel;
        hasFewColors = isOpaque && palette.add(pixel);
        if (!hasFewColors) break;
    }

    enum class ColorType : char { Rgb = 2, Palette = 3, Rgba = 6 };
    const ColorType type = !isOpaque ? ColorType::Rgba : hasFewColors ? ColorType::Palette : ColorType::Rgb;
    std::string header;
    appendNumber32(header, static_cast<std::uint32_t>(image.width));
    appendNumber32(header, static_cast<std::uint32_t>(image.height));
    header += {8, static_cast<char>(type), 0, 0, 0};

    std::string file = "\x89PNG\r\n\x1A\n";
    appendChunk(file, "IHDR", header);
    if (dotsPerInch > 0) {
        const auto dotsPerMeter = static_cast<std::uint32_t>(std::lround(dotsPerInch / 0.0254));
        std::string density;
        appendNumber32(density, dotsPerMeter);
        appendNumber32(density, dotsPerMeter);
        appendChunk(file, "pHYs", density + '\1');
    }
    if (type == ColorType::Palette) {
        std::string colors;
        for (std::uint32_t pixel : palette.colors())
            for (int shift : {16, 8, 0}) colors += static_cast<char>(pixel >> shift);
        appendChunk(file, "PLTE", colors);
    }
    appendChunk(file, "IDAT",
                type == ColorType::Palette ? packPlaces(image, palette) : packColors(image, isOpaque));
    appendChunk(file, "IEND", {});
    return file;
}

}  // namespace rowvane
