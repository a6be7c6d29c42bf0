#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/draw/image_turn.h"
#include "platform/draw/picture_detail.h"

// The readers for readImage, one for each file format. Their input can be damaged or malicious. They return
// nullopt or an empty vector if they can't read it.
namespace rowvane {

std::optional<Image> readBmp(std::string_view bytes);
// Reads a bitmap without the header of a BMP file.
std::optional<Image> readDib(std::string_view bytes);
// Reads the bitmap in a Windows metafile, in which older programs store photos. Returns nullopt if there is
// none, and if the metafile also contains other bitmaps, lines or texts.
std::optional<Image> readMetafile(std::string_view bytes);
std::optional<Image> readIcon(std::string_view bytes);
std::optional<Image> readGif(std::string_view bytes);
std::vector<ImageFrame> readGifFrames(std::string_view bytes, std::size_t most);
std::optional<Image> readPng(std::string_view bytes);
std::optional<Image> readJpeg(std::string_view bytes);
// TIFF files can contain several pages. They are numbered from 1.
bool isTiff(std::string_view bytes);
std::optional<Image> readTiff(std::string_view bytes, int page);

// A picture from a JPEG file. The image is smaller than `size` if the picture is very large, or if it is
// drawn much smaller.
struct JpegPicture {
    Image image;
    Size size;       // size of the picture in the file
    ImageTurn turn;  // orientation that the camera has stored
    bool isGray = false;
    // Undamaged, and in a common color format, so that all programs display it in the same way.
    bool isPlain = false;
};
// `drawn` is the size in which the picture will be drawn, or 0 if it is unknown.
std::optional<JpegPicture> readJpegPicture(std::string_view bytes, Size drawn = {},
                                           const PictureDetail& detail = {});

// Returns the content of a PNG file with the resolution of the picture, which determines its size on paper.
Result<std::string> encodePng(const Image&, int dotsPerInch);

// Returns false for sizes that would need too much memory. A file of a few bytes can claim to have billions
// of pixels.
bool isSaneSize(std::int64_t width, std::int64_t height);
// Returns an empty image, or nullopt if isSaneSize() returns false.
std::optional<Image> imageOfSize(std::int64_t width, std::int64_t height);

// Reads little-endian numbers. Bytes after the end are 0.
class LittleEndian {
 public:
    explicit LittleEndian(std::string_view bytes) : bytes_(bytes) {}

    std::uint32_t byte(std::size_t at) const {
        return at < bytes_.size() ? static_cast<unsigned char>(bytes_[at]) : 0;
    }
    std::uint32_t word(std::size_t at) const { return byte(at) | byte(at + 1) << 8; }
    std::uint32_t dword(std::size_t at) const { return word(at) | word(at + 2) << 16; }
    std::size_t size() const { return bytes_.size(); }

 private:
    std::string_view bytes_;
};

}  // namespace rowvane
