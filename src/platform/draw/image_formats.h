#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/draw/image_turn.h"

// The readers behind readImage, one for each kind of file. They get bytes that nobody has checked and answer
// nothing when they can't make sense of them.
namespace rowvane {

std::optional<Image> readBmp(std::string_view bytes);
std::optional<Image> readIcon(std::string_view bytes);
std::optional<Image> readGif(std::string_view bytes);
std::vector<ImageFrame> readGifFrames(std::string_view bytes, std::size_t most);
std::optional<Image> readPng(std::string_view bytes);
std::optional<Image> readJpeg(std::string_view bytes);
// These files may hold several pages, from 1.
bool isTiff(std::string_view bytes);
std::optional<Image> readTiff(std::string_view bytes, int page);

// A JPEG file may be shown smaller than it is, and in another place than its pixels have in it.
struct JpegPicture {
    Image image;
    Size size;       // in the file
    ImageTurn turn;  // that the camera wants
    bool isGray = false;
    bool isPlain = false;  // whole, and grey or of light: every reader of JPEG files shows the same
};
std::optional<JpegPicture> readJpegPicture(std::string_view bytes);

// The content of a PNG file that says how large the picture is on paper.
Result<std::string> encodePng(const Image&, int dotsPerInch);

// A few bytes can promise billions of pixels.
bool isSaneSize(std::int64_t width, std::int64_t height);
// An empty image, or none when no sane picture has this size.
std::optional<Image> imageOfSize(std::int64_t width, std::int64_t height);

// Numbers in a file, the lowest byte first; zeros behind its end.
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
