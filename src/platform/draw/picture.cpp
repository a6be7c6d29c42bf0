#include "platform/draw/picture.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/draw/image_sampler.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool isWebAddress(std::u16string_view name) {
    return name.starts_with(u"http://") || name.starts_with(u"https://");
}

std::string contentOf(const PictureRequest& request) {
    if (isWebAddress(request.name)) return request.webLoad ? request.webLoad(request.name) : std::string();
    const std::filesystem::path path(toUtf8(request.name));
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) return {};
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return std::move(content).str();
}

Image turned(const Image& image, int rotation) {
    const int quarters = ((rotation % 360 + 360) % 360 + 45) / 90 % 4;
    if (quarters == 0) return image;
    const int right = image.width - 1, bottom = image.height - 1;
    Image result = image;
    if (quarters != 2) std::swap(result.width, result.height);
    for (int y = 0; y < result.height; ++y) {
        for (int x = 0; x < result.width; ++x) {
            result.at(x, y) = quarters == 1   ? image.at(y, bottom - x)
                              : quarters == 2 ? image.at(right - x, bottom - y)
                                              : image.at(right - y, x);
        }
    }
    return result;
}

Image resized(const Image& image, Size size) {
    Image result{size.width, size.height, {}};
    result.pixels.resize(static_cast<std::size_t>(size.width) * size.height);
    const ImageSampler sampler(image, image.bounds(), size);
    for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) result.at(x, y) = sampler.at(x, y);
    }
    return result;
}

}  // namespace

std::shared_ptr<Picture> shrPictureLoad(const PictureRequest& request) {
    std::vector<ImageFrame> frames = readFrames(contentOf(request));
    if (frames.empty()) return nullptr;
    for (ImageFrame& frame : frames) {
        if (request.transparentColor) makeTransparent(frame.image, *request.transparentColor);
        if (request.rotation) frame.image = turned(frame.image, request.rotation);
    }
    const Image& first = frames.front().image;
    const Size size{request.size.width > 0 ? request.size.width : first.width,
                    request.size.height > 0 ? request.size.height : first.height};
    return std::make_shared<Picture>(std::move(frames), size);
}

void shrPictureDraw(Canvas& canvas, Picture& picture, Point corner, std::size_t frame) {
    const Image& image = picture.frames_[frame].image;
    const Size size = picture.size_;
    const bool smaller =
        size.width <= image.width && size.height <= image.height && size != Size{image.width, image.height};
    if (!smaller || canvas.device().isPrinter()) {
        return canvas.drawImage(image, image.bounds(),
                                {corner.x, corner.y, corner.x + size.width, corner.y + size.height});
    }
    Image& onScreen = picture.onScreen_[frame];
    if (onScreen.pixels.empty()) onScreen = resized(image, size);
    canvas.drawImage(onScreen, corner);
}

Image shrBitmapFitToRect(const Image& image, Size size) {
    const Size room{std::max(0, size.width), std::max(0, size.height)};
    Image result{room.width, room.height, {}};
    result.pixels.resize(static_cast<std::size_t>(room.width) * room.height);
    if (result.pixels.empty() || image.pixels.empty()) return result;
    // Enlarged pixels stay squares.
    const int times = std::min(room.width / image.width, room.height / image.height);
    Size fitting{image.width * times, image.height * times};
    if (times == 0) {
        const double share = std::min(double(room.width) / image.width, double(room.height) / image.height);
        fitting = {std::max(1, int(image.width * share)), std::max(1, int(image.height * share))};
    }
    Image inner = resized(image, fitting);
    const int left = (room.width - fitting.width) / 2, top = (room.height - fitting.height) / 2;
    for (int y = 0; y < fitting.height; ++y) {
        std::copy_n(&inner.at(0, y), fitting.width, &result.at(left, top + y));
    }
    return result;
}

}  // namespace rowvane
