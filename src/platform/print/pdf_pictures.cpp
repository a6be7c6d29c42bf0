#include "platform/print/pdf_pictures.h"

#include <algorithm>
#include <string_view>

#include "platform/print/pdf_content.h"
#include "platform/print/pdf_fonts.h"

namespace rowvane {

namespace {

constexpr int hatchCell = 8;  // screen pixels

std::string commonEntries(Size size) {
    return "/Type/XObject/Subtype/Image/BitsPerComponent 8/Width " + std::to_string(size.width) + "/Height " +
           std::to_string(size.height) + "/ColorSpace/Device";
}

std::string entry(char prefix, int object) {
    return "/" + (prefix + std::to_string(object)) + " " + reference(object);
}

}  // namespace

template <typename Write>
int PdfPictures::find(std::string_view content, Size size, Write write) {
    const std::size_t hash = std::hash<std::string_view>()(content) ^ static_cast<std::size_t>(size.width);
    const auto [first, last] = byContent_.equal_range(hash);
    for (auto known = first; known != last; ++known)
        if (known->second.content == content) return known->second.object;
    const int object = write();
    images_.push_back(object);
    // A report with a picture on each of its rows needn't keep them all.
    constexpr std::size_t mostBytes = 1 << 26;
    if (remembered_ + content.size() <= mostBytes) {
        remembered_ += content.size();
        byContent_.emplace(hash, Written{std::string(content), object});
    }
    return object;
}

int PdfPictures::objectOf(const Image& image) {
    const std::string_view bytes(reinterpret_cast<const char*>(image.pixels.data()), image.pixels.size() * 4);
    return find(bytes, {image.width, image.height}, [&] { return writePixels(image); });
}

std::string PdfPictures::image(const FixedImage& image) {
    auto [known, isNew] = fixed_.try_emplace(image.number);
    if (isNew && image.file) {
        const JpegFile& file = *image.file;
        known->second = find(file.bytes, file.size, [&] {
            const int object = file_.reserve();
            file_.writePackedStream(
                object, commonEntries(file.size) + (file.isGray ? "Gray" : "RGB") + "/Filter/DCTDecode",
                file.bytes);
            return object;
        });
    } else if (isNew) {
        known->second = objectOf(image.image);
    }
    return name('I', known->second);
}

int PdfPictures::writePixels(const Image& image) {
    const bool isGray = std::ranges::all_of(image.pixels, [](std::uint32_t pixel) {
        return (pixel & 255) == ((pixel >> 8) & 255) && (pixel & 255) == ((pixel >> 16) & 255);
    });
    const bool isOpaque =
        std::ranges::all_of(image.pixels, [](std::uint32_t pixel) { return pixel >> 24 == 255; });
    std::string colors(image.pixels.size() * (isGray ? 1 : 3), '\0');
    std::string opacity(isOpaque ? 0 : image.pixels.size(), '\0');
    char* next = colors.data();
    for (std::size_t i = 0; i < image.pixels.size(); ++i) {
        const std::uint32_t pixel = image.pixels[i];
        if (!isGray) {
            *next++ = static_cast<char>(pixel >> 16);
            *next++ = static_cast<char>(pixel >> 8);
        }
        *next++ = static_cast<char>(pixel);
        if (!isOpaque) opacity[i] = static_cast<char>(pixel >> 24);
    }
    const std::string common = commonEntries({image.width, image.height});
    std::string mask;
    if (!isOpaque) {
        const int object = file_.reserve();
        file_.writeStream(object, common + "Gray", std::move(opacity));
        mask = "/SMask " + reference(object);
    }
    const int object = file_.reserve();
    file_.writeStream(object, common + (isGray ? "Gray" : "RGB") + mask, std::move(colors));
    return object;
}

std::string PdfPictures::pattern(const Brush& brush, std::string_view place) {
    int width = hatchCell;
    int height = hatchCell;
    std::string resources;
    PdfFonts noFonts(file_);
    PdfContent content(noFonts);
    if (brush.style == Brush::Style::Pattern && brush.pattern) {
        width = brush.pattern->width;
        height = brush.pattern->height;
        const int picture = objectOf(*brush.pattern);
        resources = "/XObject<<" + entry('I', picture) + ">>";
        content.graphics() += std::to_string(width) + " 0 0 " + std::to_string(height) + " 0 0 cm /" +
                              name('I', picture) + " Do\n";
    } else {
        if (brush.gaps) {
            content.fillColor(*brush.gaps);
            content.graphics() += "0 0 8 8 re f\n";
        }
        content.pen(brush.color, 1);
        // From edge to edge and, for slanted lines, beyond the corners, so that the cells join.
        constexpr std::string_view lines[] = {
            "0 3.5 m 8 3.5 l S\n",                          // horizontal
            "4.5 0 m 4.5 8 l S\n",                          // vertical
            "-1 9 m 9 -1 l -1 1 m 1 -1 l 7 9 m 9 7 l S\n",  // falling
            "-1 -1 m 9 9 l -1 7 m 1 9 l 7 -1 m 9 1 l S\n",  // rising
        };
        const bool crossed = brush.hatch >= Brush::Hatch::Cross;
        const int first = !crossed                             ? static_cast<int>(brush.hatch)
                          : brush.hatch == Brush::Hatch::Cross ? 0
                                                               : 2;
        content.graphics() += lines[first];
        if (crossed) content.graphics() += lines[first + 1];
    }

    std::string entries = "/Type/Pattern/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 " +
                          std::to_string(width) + " " + std::to_string(height) + "]/XStep " +
                          std::to_string(width) + "/YStep " + std::to_string(height) + "/Resources<<" +
                          resources + ">>/Matrix[";
    entries += place;
    entries += "]";
    auto [known, isNew] = patterns_.try_emplace(entries + content.operators(), 0);
    if (isNew) {
        known->second = file_.reserve();
        file_.writeStream(known->second, entries, content.operators());
    }
    return name('P', known->second);
}

std::string PdfPictures::imageEntries() const {
    std::string entries;
    for (int object : images_) entries += entry('I', object);
    return entries;
}

std::string PdfPictures::patternEntries() const {
    std::string entries;
    for (const auto& [content, object] : patterns_) entries += entry('P', object);
    return entries;
}

}  // namespace rowvane
