#include <algorithm>
#include <array>
#include <bit>
#include <vector>

#include "platform/draw/image_formats.h"

namespace rowvane {

namespace {

constexpr std::size_t fileHeaderSize = 14;

// The part that BMP and icon files have in common: header, color table and pixels.
class Bitmap {
 public:
    enum class Source { File, Icon };

    // `header` is the offset of the header. `pixels` is the offset of the pixels that the file specifies, or
    // 0 if it specifies none.
    Bitmap(std::string_view bytes, std::size_t header, std::size_t pixels, Source source)
        : file_(bytes), source_(source) {
        const std::size_t headerSize = file_.dword(header);
        const bool old = headerSize == 12;
        width_ = old ? int(file_.word(header + 4)) : int(file_.dword(header + 4));
        height_ = old ? int(file_.word(header + 6)) : int(file_.dword(header + 8));
        bits_ = file_.word(header + (old ? 10 : 14));
        compression_ = old ? 0 : file_.dword(header + 16);
        std::size_t next = header + std::min(headerSize, file_.size());
        if (!old && compression_ == inMasks) {
            for (std::size_t i = 0; i < 3; ++i) masks_[i] = file_.dword(header + 40 + 4 * i);
            if (headerSize >= 56) masks_[3] = file_.dword(header + 52);
            if (headerSize == 40) next += 12;
        } else if (bits_ == 16) {
            masks_ = {0x7C00, 0x3E0, 0x1F, 0};
        } else {
            masks_ = {0xFF0000, 0xFF00, 0xFF, source == Source::Icon ? 0xFF000000 : 0};
        }
        if (bits_ <= 8) {
            const std::size_t known = old ? 0 : file_.dword(header + 32);
            const std::size_t most = std::size_t{1} << bits_;
            const std::size_t entrySize = old ? 3 : 4;
            for (std::size_t i = 0; i < (known && known < most ? known : most); ++i, next += entrySize) {
                colors_.push_back(0xFF000000 | (file_.dword(next) & 0xFFFFFF));
            }
        }
        pixels_ = pixels ? pixels : next;
    }

    std::optional<Image> read() {
        const bool fromTop = height_ < 0;
        std::int64_t height = fromTop ? -std::int64_t{height_} : height_;
        if (source_ == Source::Icon) height /= 2;  // the second half is the transparency mask
        const bool packed = compression_ == inRuns8 || compression_ == inRuns4;
        if (packed ? bits_ != (compression_ == inRuns8 ? 8u : 4u)
                   : (compression_ != 0 && compression_ != inMasks) ||
                         std::ranges::find(known, bits_) == known.end()) {
            return {};
        }
        const std::size_t rowSize = (std::size_t(std::max(0, width_)) * bits_ + 31) / 32 * 4;
        // Don't allocate a large picture if the file contains less than half of its pixels.
        if (!packed && (pixels_ >= file_.size() || 2 * (file_.size() - pixels_) < rowSize * height))
            return {};
        image_ = imageOfSize(width_, height);
        if (!image_) return {};
        if (packed) {
            unpackRuns();
        } else {
            for (int y = 0; y < image_->height; ++y) {
                readRow(pixels_ + y * rowSize, fromTop ? y : image_->height - 1 - y);
            }
        }
        if (source_ == Source::Icon) {
            readMask(pixels_ + image_->height * rowSize);
        }
        return std::move(image_);
    }

 private:
    static constexpr std::uint32_t inRuns8 = 1, inRuns4 = 2, inMasks = 3;
    static constexpr std::array known{1u, 4u, 8u, 16u, 24u, 32u};

    std::uint32_t color(std::size_t index) const {
        return index < colors_.size() ? colors_[index] : 0xFF000000;
    }

    void readRow(std::size_t start, int y) {
        for (int x = 0; x < image_->width; ++x) {
            const std::size_t bit = std::size_t(x) * bits_;
            const std::size_t at = start + bit / 8;
            std::uint32_t& pixel = image_->at(x, y);
            if (bits_ <= 8) {
                pixel = color(file_.byte(at) >> (8 - bits_ - bit % 8) & ((1u << bits_) - 1));
            } else {
                const std::uint32_t value = bits_ == 16 ? file_.word(at) : file_.dword(at);
                pixel = masks_[3] ? channel(value, masks_[3]) << 24 : 0xFF000000;
                pixel |= channel(value, masks_[0]) << 16 | channel(value, masks_[1]) << 8 |
                         channel(value, masks_[2]);
            }
        }
    }

    static std::uint32_t channel(std::uint32_t value, std::uint32_t mask) {
        if (!mask) return 0;
        const int shift = std::countr_zero(mask);
        const std::uint64_t most = mask >> shift;
        return static_cast<std::uint32_t>((std::uint64_t{(value & mask) >> shift} * 255 + most / 2) / most);
    }

    // Decodes pairs of a count and a color. If the count is 0, the second byte is a command: end of row, end
    // of picture, jump, or a sequence of single pixels.
    void unpackRuns() {
        std::ranges::fill(image_->pixels, color(0));
        std::int64_t x = 0;
        int y = image_->height - 1;
        const auto put = [&](std::uint32_t index) {
            if (x < image_->width && y >= 0) image_->at(static_cast<int>(x), y) = color(index);
            ++x;
        };
        const auto half = [&](std::uint32_t byte, std::uint32_t i) { return i % 2 ? byte & 15 : byte >> 4; };
        for (std::size_t at = pixels_; at + 1 < file_.size() && y >= 0;) {
            const std::uint32_t count = file_.byte(at), value = file_.byte(at + 1);
            at += 2;
            if (count) {
                for (std::uint32_t i = 0; i < count; ++i) put(bits_ == 8 ? value : half(value, i));
            } else if (value == 0) {
                x = 0;
                --y;
            } else if (value == 1) {
                return;
            } else if (value == 2) {
                x += file_.byte(at);
                y -= static_cast<int>(file_.byte(at + 1));
                at += 2;
            } else {
                for (std::uint32_t i = 0; i < value; ++i) {
                    put(bits_ == 8 ? file_.byte(at + i) : half(file_.byte(at + i / 2), i));
                }
                const std::size_t size = bits_ == 8 ? value : (value + 1) / 2;
                at += size + size % 2;
            }
        }
    }

    void readMask(std::size_t start) {
        const bool hasOpacity = bits_ == 32 && std::ranges::any_of(image_->pixels, [](std::uint32_t pixel) {
                                    return pixel >> 24;
                                });
        if (hasOpacity) return;
        const std::size_t rowSize = (std::size_t(image_->width) + 31) / 32 * 4;
        for (int y = 0; y < image_->height; ++y) {
            for (int x = 0; x < image_->width; ++x) {
                const std::uint32_t byte = file_.byte(start + (image_->height - 1 - y) * rowSize + x / 8);
                const bool transparent = byte >> (7 - x % 8) & 1;
                image_->at(x, y) = transparent ? 0 : image_->at(x, y) | 0xFF000000;
            }
        }
    }

    LittleEndian file_;
    Source source_;
    int width_;
    int height_;
    std::uint32_t bits_;
    std::uint32_t compression_;
    std::array<std::uint32_t, 4> masks_{};  // red, green, blue, opacity
    std::vector<std::uint32_t> colors_;
    std::size_t pixels_;
    std::optional<Image> image_;
};

}  // namespace

std::optional<Image> readBmp(std::string_view bytes) {
    return Bitmap(bytes, fileHeaderSize, LittleEndian(bytes).dword(10), Bitmap::Source::File).read();
}

std::optional<Image> readDib(std::string_view bytes) {
    return Bitmap(bytes, 0, 0, Bitmap::Source::File).read();
}

std::optional<Image> readMetafile(std::string_view bytes) {
    constexpr std::size_t fileHeader = 18, recordHeader = 6;
    constexpr std::uint32_t dibStretchBlt = 0x0B41, stretchDib = 0x0F43;
    // Lines, polygons and texts. The bitmap is only a part of such a drawing.
    constexpr std::uint32_t drawings[] = {0x0213, 0x0324, 0x0325, 0x0521, 0x0538, 0x0A32};
    const LittleEndian file(bytes);
    std::string_view bitmap;
    for (std::size_t at = fileHeader, size; at < bytes.size(); at += size) {
        size = std::size_t{2} * file.dword(at);
        if (size < recordHeader || size > bytes.size() - at) break;
        const std::uint32_t function = file.word(at + 4);
        const std::size_t start = function == dibStretchBlt ? 26 : function == stretchDib ? 28 : size;
        if (std::ranges::find(drawings, function) != std::end(drawings)) return {};
        if (start >= size) continue;
        if (!bitmap.empty()) return {};
        bitmap = bytes.substr(at + start, size - start);
    }
    return readDib(bitmap);
}

// Selects the largest picture of an icon file. If several have the same size, selects the one with the most
// colors.
std::optional<Image> readIcon(std::string_view bytes) {
    const LittleEndian file(bytes);
    std::uint32_t best = 0;
    std::string_view chosen;
    for (std::size_t i = 0; i < file.word(4); ++i) {
        const std::size_t entry = 6 + 16 * i;
        const std::uint32_t start = file.dword(entry + 12);
        const std::uint32_t side = file.byte(entry) ? file.byte(entry) : 256;
        const std::uint32_t quality = side << 8 | std::min(file.word(entry + 6), 255u);
        if (start >= bytes.size() || quality <= best) continue;
        best = quality;
        chosen = bytes.substr(start, file.dword(entry + 8));
    }
    if (chosen.empty()) return {};
    if (chosen.starts_with("\x89PNG")) return readPng(chosen);
    return Bitmap(chosen, 0, 0, Bitmap::Source::Icon).read();
}

}  // namespace rowvane
