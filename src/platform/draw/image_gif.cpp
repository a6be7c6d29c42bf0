#include <gif_lib.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <span>
#include <vector>

#include "platform/draw/image_formats.h"

namespace rowvane {

namespace {

struct CloseGif {
    void operator()(GifFileType* file) const { DGifCloseFile(file, nullptr); }
};
using GifFile = std::unique_ptr<GifFileType, CloseGif>;

// Reads the next bytes from the string_view in UserData.
int readNext(GifFileType* file, GifByteType* to, int count) {
    auto& bytes = *static_cast<std::string_view*>(file->UserData);
    const std::size_t size = std::min(bytes.size(), static_cast<std::size_t>(count));
    std::memcpy(to, bytes.data(), size);
    bytes.remove_prefix(size);
    return static_cast<int>(size);
}

// Returns the settings for pictures that don't specify how they are combined with the previous ones.
GraphicsControlBlock usualControl() {
    constexpr int tenthOfASecond = 10;
    return {DISPOSAL_UNSPECIFIED, false, tenthOfASecond, NO_TRANSPARENT_COLOR};
}

bool readExtension(GifFileType* file, GraphicsControlBlock& control) {
    int code = 0;
    GifByteType* block = nullptr;
    if (DGifGetExtension(file, &code, &block) == GIF_ERROR) return false;
    while (block) {
        if (code == GRAPHICS_EXT_FUNC_CODE) {
            DGifExtensionToGCB(block[0], block + 1, &control);
            if (control.DelayTime < 2) control.DelayTime = usualControl().DelayTime;
        }
        if (DGifGetExtensionNext(file, &block) == GIF_ERROR) return false;
    }
    return true;
}

// Draws the next picture over the image, as far as the data is valid. Returns false if no row could be read.
bool drawPicture(GifFileType* file, const GraphicsControlBlock& control, Image& image) {
    const GifImageDesc& place = file->Image;
    const ColorMapObject* colors = place.ColorMap ? place.ColorMap : file->SColorMap;
    // Interlaced pictures store their rows in four passes.
    struct Pass {
        int start;
        int step;
    };
    constexpr Pass inOrder[] = {{0, 1}}, interlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
    std::vector<GifPixelType> line(static_cast<std::size_t>(place.Width));
    bool isAny = false;
    for (const Pass& pass :
         place.Interlace ? std::span<const Pass>(interlaced) : std::span<const Pass>(inOrder)) {
        for (int y = pass.start; y < place.Height; y += pass.step) {
            if (DGifGetLine(file, line.data(), place.Width) == GIF_ERROR) return isAny;
            isAny = true;
            if (place.Top + y >= image.height) continue;
            for (int x = 0; x < place.Width && place.Left + x < image.width; ++x) {
                const int index = line[static_cast<std::size_t>(x)];
                if (index == control.TransparentColor || !colors || index >= colors->ColorCount) continue;
                const GifColorType& color = colors->Colors[index];
                image.at(place.Left + x, place.Top + y) = 0xFF000000 | std::uint32_t{color.Red} << 16 |
                                                          std::uint32_t{color.Green} << 8 | color.Blue;
            }
        }
    }
    return isAny;
}

}  // namespace

std::optional<Image> readGif(std::string_view bytes) {
    std::vector<ImageFrame> frames = readGifFrames(bytes, 1);
    if (frames.empty()) return {};
    return std::move(frames.front().image);
}

// Each picture is drawn over the result of the previous one.
std::vector<ImageFrame> readGifFrames(std::string_view bytes, std::size_t most) {
    std::vector<ImageFrame> frames;
    const GifFile file(DGifOpen(&bytes, readNext, nullptr));
    auto image = file ? imageOfSize(file->SWidth, file->SHeight) : std::nullopt;
    if (!image) return frames;
    constexpr std::size_t mostPixels = 1 << 24;
    std::size_t pixels = 0;
    GraphicsControlBlock control = usualControl();
    GifRecordType kind = UNDEFINED_RECORD_TYPE;
    while (frames.size() < most && DGifGetRecordType(file.get(), &kind) != GIF_ERROR) {
        if (kind == EXTENSION_RECORD_TYPE && readExtension(file.get(), control)) continue;
        if (kind != IMAGE_DESC_RECORD_TYPE || DGifGetImageDesc(file.get()) == GIF_ERROR) break;
        const GifImageDesc& place = file->Image;
        if (!isSaneSize(place.Width, place.Height)) break;
        // A frame can be larger than the image.
        pixels += std::max(image->pixels.size(), static_cast<std::size_t>(place.Width) * place.Height);
        if (pixels > mostPixels && !frames.empty()) break;
        const Image before = control.DisposalMode == DISPOSE_PREVIOUS ? *image : Image();
        if (!drawPicture(file.get(), control, *image)) break;
        constexpr std::uint32_t hundredths = 10;
        frames.push_back({*image, static_cast<std::uint32_t>(control.DelayTime) * hundredths});
        if (control.DisposalMode == DISPOSE_PREVIOUS) *image = before;
        if (control.DisposalMode == DISPOSE_BACKGROUND)
            for (int y = place.Top; y < std::min(place.Top + place.Height, image->height); ++y)
                for (int x = place.Left; x < std::min(place.Left + place.Width, image->width); ++x)
                    image->at(x, y) = 0;
        control = usualControl();
    }
    return frames;
}

}  // namespace rowvane
