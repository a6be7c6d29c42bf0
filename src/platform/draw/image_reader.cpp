#include <csetjmp>
#include <cstdio>

// Needs what stands above.
#include <jpeglib.h>
#include <png.h>

#include "platform/draw/image_formats.h"

namespace rowvane {

std::optional<Image> readImage(std::string_view bytes) {
    using namespace std::string_view_literals;
    constexpr struct {
        std::string_view start;
        std::optional<Image> (*read)(std::string_view);
    } formats[] = {
        {"BM"sv, readBmp},   {"\x89PNG"sv, readPng},   {"\xFF\xD8"sv, readJpeg},
        {"GIF8"sv, readGif}, {"\0\0\1\0"sv, readIcon},
    };
    for (const auto& format : formats) {
        if (bytes.starts_with(format.start)) return format.read(bytes);
    }
    return {};
}

std::vector<ImageFrame> readFrames(std::string_view bytes) {
    if (bytes.starts_with("GIF8")) return readGifFrames(bytes, SIZE_MAX);
    std::vector<ImageFrame> frames;
    if (auto image = readImage(bytes)) frames.push_back({std::move(*image)});
    return frames;
}

bool isSaneSize(std::int64_t width, std::int64_t height) {
    constexpr std::int64_t longestSide = 32767, mostPixels = 1 << 26;
    return width > 0 && height > 0 && width <= longestSide && height <= longestSide &&
           width * height <= mostPixels;
}

std::optional<Image> imageOfSize(std::int64_t width, std::int64_t height) {
    if (!isSaneSize(width, height)) return {};
    return Image{static_cast<int>(width), static_cast<int>(height),
                 std::vector<std::uint32_t>(static_cast<std::size_t>(width * height))};
}

std::optional<Image> readPng(std::string_view bytes) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    std::optional<Image> image;
    if (png_image_begin_read_from_memory(&png, bytes.data(), bytes.size())) {
        png.format = PNG_FORMAT_BGRA;  // as numbers 0xAARRGGBB
        image = imageOfSize(png.width, png.height);
        if (image && !png_image_finish_read(&png, nullptr, image->pixels.data(), 0, nullptr)) image.reset();
    }
    png_image_free(&png);
    return image;
}

namespace {

struct JpegErrors {
    jpeg_error_mgr manager;
    std::jmp_buf leave;
};

[[noreturn]] void leaveJpeg(j_common_ptr jpeg) {
    std::longjmp(reinterpret_cast<JpegErrors*>(jpeg->err)->leave, 1);
}

// Nothing that needs a destructor may begin in here: errors jump out of it.
bool decodeJpeg(jpeg_decompress_struct& jpeg, std::string_view bytes, std::optional<Image>& image,
                std::vector<JSAMPLE>& row) {
    JpegErrors errors;
    jpeg.err = jpeg_std_error(&errors.manager);
    errors.manager.error_exit = leaveJpeg;
    errors.manager.output_message = [](j_common_ptr) {};
    if (setjmp(errors.leave)) return false;
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
    jpeg_read_header(&jpeg, TRUE);
    const bool inks = jpeg.jpeg_color_space == JCS_CMYK || jpeg.jpeg_color_space == JCS_YCCK;
    jpeg.out_color_space = inks ? JCS_CMYK : JCS_RGB;
    image = imageOfSize(jpeg.image_width, jpeg.image_height);
    if (!image) return false;
    jpeg_start_decompress(&jpeg);
    row.resize(static_cast<std::size_t>(jpeg.output_width) * jpeg.output_components);
    while (jpeg.output_scanline < jpeg.output_height) {
        const int y = static_cast<int>(jpeg.output_scanline);
        JSAMPLE* start = row.data();
        jpeg_read_scanlines(&jpeg, &start, 1);
        for (int x = 0; x < image->width; ++x, start += jpeg.output_components) {
            // Files with four inks hold how little there is of each.
            const std::uint32_t light = inks ? start[3] : 255;
            image->at(x, y) = 0xFF000000 | start[0] * light / 255 << 16 | start[1] * light / 255 << 8 |
                              start[2] * light / 255;
        }
    }
    jpeg_finish_decompress(&jpeg);
    return true;
}

}  // namespace

std::optional<Image> readJpeg(std::string_view bytes) {
    jpeg_decompress_struct jpeg{};
    std::optional<Image> image;
    std::vector<JSAMPLE> row;
    const bool complete = decodeJpeg(jpeg, bytes, image, row);
    jpeg_destroy_decompress(&jpeg);
    if (!complete) image.reset();
    return image;
}

}  // namespace rowvane
