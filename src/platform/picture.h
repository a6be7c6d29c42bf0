#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/canvas.h"

namespace rowvane {

struct PictureRequest {
    std::u16string_view name;  // a file, or an address on the web
    Size size = {};            // as drawn; 0: as the file has it
    std::optional<Color> transparentColor = {};
    int rotation = 0;  // in degrees, clockwise; only quarter turns
    // Gives the content of a web address. Without it there are no pictures from there.
    std::function<std::string(std::u16string_view address)> webLoad = {};
};

// A picture from a file (BMP, PNG, JPEG, GIF, ICO) at the size at which it is shown. It stands still: of an
// animation it is the first picture.
class Picture {
 public:
    Picture(Image image, Size size) : image_(std::move(image)), size_(size) {}

    Size size() const { return size_; }
    const Image& image() const { return image_; }

 private:
    friend void shrPictureDraw(Canvas& canvas, Picture& picture, Point corner);

    Image image_;
    Size size_;
    Image onScreen_;  // reduced once, not in every paint
};

// Null when the file is missing or broken.
std::shared_ptr<Picture> shrPictureLoad(const PictureRequest& request);
// Printers get the picture in its own resolution.
void shrPictureDraw(Canvas& canvas, Picture& picture, Point corner);

// A picture of exactly this size with the image in its middle, as large as its shape allows.
Image shrBitmapFitToRect(const Image& image, Size size);

}  // namespace rowvane
