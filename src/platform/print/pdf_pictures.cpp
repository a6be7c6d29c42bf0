#include "platform/print/pdf_pictures.h"

#include <algorithm>
#include <string_view>
#include <utility>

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

std::string_view bytesOf(const Image& image) {
    return {reinterpret_cast<const char*>(image.pixels.data()), image.pixels.size() * 4};
}

// Returns rows of a picture, each as the difference from the row above, after a byte for the filter type.
// `places` are the indexes of the bytes to use from each pixel.
template <std::size_t... places>
std::string differences(const Image& image, int first, int last) {
    constexpr char fromAbove = 2;
    const std::size_t rowSize = std::size_t{4} * image.width;
    const std::string nothing(first == 0 ? rowSize : 0, '\0');
    std::string rows((image.width * sizeof...(places) + 1) * (last - first), '\0');
    char* next = rows.data();
    for (int y = first; y < last; ++y) {
        const char* row = bytesOf(image).data() + y * rowSize;
        const char* above = y == 0 ? nothing.data() : row - rowSize;
        *next++ = fromAbove;
        for (std::size_t pixel = 0; pixel < rowSize; pixel += 4)
            ((*next++ = static_cast<char>(row[pixel + places] - above[pixel + places])), ...);
    }
    return rows;
}

}  // namespace

template <typename Write>
int PdfPictures::find(std::string_view content, Size size, Write write) {
    // Sufficient for most pictures; the remaining bytes are only compared.
    constexpr std::size_t hashedBytes = 1 << 20;
    const std::size_t hash =
        std::hash<std::string_view>()(content.substr(0, hashedBytes)) ^ static_cast<std::size_t>(size.width);
    const auto [first, last] = byContent_.equal_range(hash);
    for (auto known = first; known != last; ++known)
        if (known->second.content == content) return known->second.object;
    Written written = write();
    images_.push_back(written.object);
    // Limit the memory for reports with a different picture in each row.
    constexpr std::size_t mostBytes = 1 << 26;
    if (remembered_ + content.size() <= mostBytes) {
        remembered_ += content.size();
        return byContent_.emplace(hash, std::move(written))->second.object;
    }
    return written.object;
}

int PdfPictures::objectOf(const Image& image) {
    return find(bytesOf(image), {image.width, image.height},
                [&] { return writePixels(std::make_shared<const Image>(image)); });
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
            return Written{file.bytes, image.file, object};
        });
    } else if (isNew) {
        known->second = find(bytesOf(*image.image), {image.image->width, image.image->height},
                             [&] { return writePixels(image.image); });
    }
    return name('I', known->second);
}

PdfPictures::Written PdfPictures::writePixels(std::shared_ptr<const Image> image) {
    std::uint32_t colored = 0, opacity = 0xFF000000;
    for (std::uint32_t pixel : image->pixels) {
        colored |= (pixel ^ (pixel >> 8)) & 0xFFFF;
        opacity &= pixel;
    }
    const Size size{image->width, image->height};
    // Writes only the necessary bytes of each pixel. Their indexes are: 0 blue, 1 green, 2 red, 3 opacity.
    const auto write = [&]<std::size_t... places>(std::string entries, std::index_sequence<places...>) {
        constexpr std::size_t partSize = 1 << 19;
        const std::size_t rowSize = size.width * sizeof...(places) + 1;
        const int rows = static_cast<int>(std::max<std::size_t>(1, partSize / rowSize));
        const int object = file_.reserve();
        entries += "/DecodeParms<</Predictor 12/Colors " + std::to_string(sizeof...(places)) + "/Columns " +
                   std::to_string(size.width) + ">>";
        file_.writePicture(object, std::move(entries), rowSize * size.height, (size.height + rows - 1) / rows,
                           [image, rows](std::size_t part) {
                               const int first = static_cast<int>(part) * rows;
                               return differences<places...>(*image, first,
                                                             std::min(first + rows, image->height));
                           });
        return object;
    };
    const std::string common = commonEntries(size);
    const std::string mask =
        opacity == 0xFF000000 ? "" : "/SMask " + reference(write(common + "Gray", std::index_sequence<3>()));
    const int object = colored ? write(common + "RGB" + mask, std::index_sequence<2, 1, 0>())
                               : write(common + "Gray" + mask, std::index_sequence<0>());
    return {bytesOf(*image), image, object};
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
        // Lines extend to the edges of the cell, and slanted ones beyond its corners, so that adjacent cells
        // have no gaps.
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
