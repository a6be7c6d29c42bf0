#include "platform/print/pdf_pictures.h"

#include <algorithm>
#include <string_view>

#include "platform/print/pdf_content.h"
#include "platform/print/pdf_fonts.h"

namespace rowvane {

namespace {

constexpr int hatchCell = 8;  // screen pixels

std::string entries(char prefix, const auto& objects) {
    std::string result;
    for (const auto& [key, object] : objects)
        result += "/" + (prefix + std::to_string(object)) + " " + std::to_string(object) + " 0 R";
    return result;
}

}  // namespace

std::string PdfPictures::image(const Image& image) {
    const std::string_view bytes(reinterpret_cast<const char*>(image.pixels.data()), image.pixels.size() * 4);
    auto [entry, isNew] =
        images_.try_emplace({image.width, image.height, std::hash<std::string_view>()(bytes)}, 0);
    if (!isNew) return "I" + std::to_string(entry->second);

    const bool isGray = std::ranges::all_of(image.pixels, [](std::uint32_t pixel) {
        return (pixel & 255) == ((pixel >> 8) & 255) && (pixel & 255) == ((pixel >> 16) & 255);
    });
    const bool isOpaque =
        std::ranges::all_of(image.pixels, [](std::uint32_t pixel) { return pixel >> 24 == 255; });
    std::string colors;
    std::string opacity;
    for (std::uint32_t pixel : image.pixels) {
        if (!isGray) colors += {static_cast<char>(pixel >> 16), static_cast<char>(pixel >> 8)};
        colors += static_cast<char>(pixel);
        if (!isOpaque) opacity += static_cast<char>(pixel >> 24);
    }
    std::string common = "/Type/XObject/Subtype/Image/BitsPerComponent 8/Width " +
                         std::to_string(image.width) + "/Height " + std::to_string(image.height) +
                         "/ColorSpace/Device";
    std::string mask;
    if (!isOpaque) {
        const int object = file_.reserve();
        file_.writeStream(object, common + "Gray", opacity);
        mask = "/SMask " + std::to_string(object) + " 0 R";
    }
    entry->second = file_.reserve();
    file_.writeStream(entry->second, common + (isGray ? "Gray" : "RGB") + mask, colors);
    return "I" + std::to_string(entry->second);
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
        const std::string name = image(*brush.pattern);
        resources = "/XObject<</" + name + " " + name.substr(1) + " 0 R>>";
        content.graphics() +=
            std::to_string(width) + " 0 0 " + std::to_string(height) + " 0 0 cm /" + name + " Do\n";
    } else {
        if (brush.gaps) {
            content.fillColor(*brush.gaps);
            content.graphics() += "0 0 8 8 re f\n";
        }
        content.strokeColor(brush.color);
        // From edge to edge and, for slanted lines, beyond the corners, so that the cells join.
        constexpr std::string_view lines[] = {
            "0 4.5 m 8 4.5 l S\n",                          // horizontal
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
    auto [entry, isNew] = patterns_.try_emplace(entries + content.operators(), 0);
    if (isNew) {
        entry->second = file_.reserve();
        file_.writeStream(entry->second, entries, content.operators());
    }
    return "P" + std::to_string(entry->second);
}

std::string PdfPictures::imageEntries() const {
    return entries('I', images_);
}

std::string PdfPictures::patternEntries() const {
    return entries('P', patterns_);
}

}  // namespace rowvane
