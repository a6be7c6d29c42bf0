#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <vector>

#include "platform/draw/image_formats.h"

namespace rowvane {

namespace {

// The data of a GIF comes in blocks of up to 255 bytes, a length before each, a length of 0 at the end.
std::string joinBlocks(const LittleEndian& file, std::string_view bytes, std::size_t& position) {
    std::string joined;
    while (const std::uint32_t length = file.byte(position++)) {
        if (position >= bytes.size()) break;
        joined += bytes.substr(position, length);
        position += length;
    }
    return joined;
}

// Undoes the compression; stops where the data makes no sense.
std::vector<std::uint8_t> unpack(std::string_view data, unsigned rootBits, std::size_t wanted) {
    constexpr unsigned longestCode = 12;
    struct Entry {
        std::uint16_t before;
        std::uint8_t last;
    };
    std::array<Entry, 1 << longestCode> entries;
    std::vector<std::uint8_t> pixels;
    std::vector<std::uint8_t> reversed;
    const unsigned clear = 1u << rootBits, end = clear + 1;
    unsigned bits = rootBits + 1, count = end + 1, previous = clear;
    std::uint8_t first = 0;
    std::uint32_t buffer = 0;
    unsigned buffered = 0;
    for (char next : data) {
        buffer |= std::uint32_t{static_cast<unsigned char>(next)} << buffered;
        buffered += 8;
        while (buffered >= bits) {
            unsigned code = buffer & ((1u << bits) - 1);
            buffer >>= bits;
            buffered -= bits;
            if (code == end || pixels.size() >= wanted) return pixels;
            if (code == clear) {
                bits = rootBits + 1;
                count = end + 1;
                previous = clear;
                continue;
            }
            if (code > count || (code == count && previous == clear)) return pixels;
            const unsigned received = code;
            reversed.clear();
            if (code == count) {  // the entry that this very code makes
                reversed.push_back(first);
                code = previous;
            }
            while (code > end) {
                reversed.push_back(entries[code].last);
                code = entries[code].before;
            }
            if (code >= clear) return pixels;
            first = static_cast<std::uint8_t>(code);
            pixels.push_back(first);
            pixels.insert(pixels.end(), reversed.rbegin(), reversed.rend());
            if (previous != clear && count < entries.size()) {
                entries[count++] = {static_cast<std::uint16_t>(previous), first};
                if (count == 1u << bits && bits < longestCode) ++bits;
            }
            previous = received;
        }
    }
    return pixels;
}

std::vector<std::uint32_t> readColors(const LittleEndian& file, std::size_t& position, std::uint32_t flags) {
    std::vector<std::uint32_t> colors;
    if (!(flags & 0x80)) return colors;
    for (std::size_t count = std::size_t{2} << (flags & 7); count > 0; --count, position += 3) {
        colors.push_back(0xFF000000 | file.byte(position) << 16 | file.byte(position + 1) << 8 |
                         file.byte(position + 2));
    }
    return colors;
}

}  // namespace

std::optional<Image> readGif(std::string_view bytes) {
    std::vector<ImageFrame> frames = readGifFrames(bytes, 1);
    if (frames.empty()) return {};
    return std::move(frames.front().image);
}

// Each picture is drawn over what the one before left behind.
std::vector<ImageFrame> readGifFrames(std::string_view bytes, std::size_t most) {
    std::vector<ImageFrame> frames;
    const LittleEndian file(bytes);
    auto image = imageOfSize(file.word(6), file.word(8));
    if (!image) return frames;
    constexpr std::size_t mostPixels = 1 << 24;
    most = std::min(most, std::max<std::size_t>(mostPixels / image->pixels.size(), 1));
    std::size_t position = 13;
    const auto sharedColors = readColors(file, position, file.byte(10));
    int transparent = -1;
    enum class Leaves : std::uint8_t { Picture, Nothing = 2, WhatWasThere = 3 };
    auto leaves = Leaves::Picture;
    constexpr std::uint32_t usualDuration = 100;
    std::uint32_t duration = usualDuration;
    while (position < bytes.size() && frames.size() < most) {
        const std::uint32_t kind = file.byte(position++);
        if (kind == 0x21) {
            const bool control = file.byte(position++) == 0xF9;
            const std::string data = joinBlocks(file, bytes, position);
            if (!control || data.size() < 4) continue;
            const LittleEndian settings(data);
            transparent = settings.byte(0) & 1 ? static_cast<int>(settings.byte(3)) : -1;
            leaves = static_cast<Leaves>(settings.byte(0) >> 2 & 7);
            duration = settings.word(1) > 1 ? settings.word(1) * 10 : usualDuration;
            continue;
        }
        if (kind != 0x2C) return frames;

        const int left = static_cast<int>(file.word(position)),
                  top = static_cast<int>(file.word(position + 2));
        const int width = static_cast<int>(file.word(position + 4));
        const int height = static_cast<int>(file.word(position + 6));
        const std::uint32_t flags = file.byte(position + 8);
        position += 9;
        auto colors = readColors(file, position, flags);
        if (colors.empty()) colors = sharedColors;
        const std::uint32_t rootBits = file.byte(position++);
        if (rootBits < 1 || rootBits > 8 || !isSaneSize(width, height)) return frames;
        const auto pixels =
            unpack(joinBlocks(file, bytes, position), rootBits, static_cast<std::size_t>(width) * height);
        if (pixels.empty()) return frames;
        const Image before = leaves == Leaves::WhatWasThere ? *image : Image();

        // Rows may come in four passes, each finer than the one before.
        struct Pass {
            int start;
            int step;
        };
        constexpr Pass inOrder[] = {{0, 1}}, interlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
        std::size_t next = 0;
        for (const Pass& pass :
             flags & 0x40 ? std::span<const Pass>(interlaced) : std::span<const Pass>(inOrder)) {
            for (int y = pass.start; y < height; y += pass.step) {
                for (int x = 0; x < width && next < pixels.size(); ++x, ++next) {
                    const std::uint8_t index = pixels[next];
                    if (index == transparent || index >= colors.size()) continue;
                    if (left + x < image->width && top + y < image->height) {
                        image->at(left + x, top + y) = colors[index];
                    }
                }
            }
        }
        frames.push_back({*image, duration});
        if (leaves == Leaves::WhatWasThere) *image = before;
        if (leaves == Leaves::Nothing)
            for (int y = top; y < std::min(top + height, image->height); ++y)
                for (int x = left; x < std::min(left + width, image->width); ++x) image->at(x, y) = 0;
        transparent = -1;
        leaves = Leaves::Picture;
        duration = usualDuration;
    }
    return frames;
}

}  // namespace rowvane
