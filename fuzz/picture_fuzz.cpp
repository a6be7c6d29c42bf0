// Reads any bytes as a picture file, rotates the picture, and draws it on the screen and in a document.

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/draw/picture.h"
#include "platform/draw/raster_canvas.h"
#include "platform/print/pdf_document.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace rowvane;
    const auto content = [&](std::u16string_view) {
        return std::string(reinterpret_cast<const char*>(data), size);
    };
    const auto picture = shrPictureLoad({.name = u"http://pictures", .size = {40, 30}, .webLoad = content});
    if (!picture) return 0;
    constexpr std::size_t usualPixels = 1 << 16;  // larger pictures use the same code, but take long
    if (picture->image().pixels.size() > usualPixels) return 0;
    RasterCanvas screen({64, 64});
    for (std::size_t frame = 0; frame < picture->frames().size(); ++frame)
        shrPictureDraw(screen, *picture, {8, 8}, frame);
    PdfDocument document;
    if (!document.open("/dev/null", u"Pictures")) return 0;
    shrPictureDraw(document.beginPage({}), *picture, {0, 0});
    (void)document.endPage();
    (void)document.close();
    return 0;
}
