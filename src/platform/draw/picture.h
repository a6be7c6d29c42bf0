#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/canvas.h"

namespace rowvane {

struct PictureRequest {
    std::u16string_view name;  // a file, or an address on the web
    Size size = {};            // as drawn; 0: as the file has it
    bool keepsShape = false;   // as large as the size has room for it
    std::optional<Color> transparentColor = {};
    // In degrees, clockwise; only quarter turns. None: as the camera was held.
    std::optional<int> rotation = {};
    int page = 1;  // of a file with several
    // Gives the content of a web address. Without it there are no pictures from there.
    std::function<std::string(std::u16string_view address)> webLoad = {};
    // The content itself, in place of a file.
    std::optional<std::string_view> content = {};
};

// A picture from a file (BMP, PNG, JPEG, GIF, TIFF, ICO) at the size at which it is shown.
class Picture {
 public:
    // At least one frame; more for an animation. The file shows the same as the only frame.
    Picture(std::vector<ImageFrame> frames, Size size, std::optional<JpegFile> file = {});

    Size size() const { return size_; }
    const Image& image() const { return frames_->front().image; }
    const std::vector<ImageFrame>& frames() const { return *frames_; }

 private:
    friend void shrPictureDraw(Canvas& canvas, Picture& picture, Point corner, std::size_t frame);

    std::shared_ptr<const std::vector<ImageFrame>> frames_;  // also of documents that are still to be written
    Size size_;
    std::shared_ptr<const JpegFile> file_;
    std::uint64_t firstNumber_;    // of the frames
    std::vector<Image> onScreen_;  // reduced once, not in every paint
};

// Null when the file is missing or broken.
std::shared_ptr<Picture> shrPictureLoad(const PictureRequest& request);
// Printers get the picture in its own resolution.
void shrPictureDraw(Canvas& canvas, Picture& picture, Point corner, std::size_t frame = 0);

// A picture of exactly this size with the image in its middle, as large as its shape allows.
Image shrBitmapFitToRect(const Image& image, Size size);

}  // namespace rowvane
