#include "data/exchange/data_blob.h"

#include <algorithm>
#include <bit>

namespace rowvane {

namespace {

constexpr std::size_t firstCapacity = 4096, growth = 8192;
constexpr std::uint32_t nullText = 0xFFFFFFFF;
constexpr std::uint8_t wideTexts = 1;

}  // namespace

// --- Writing

RV_MI_DATA_BLOB::RV_MI_DATA_BLOB() : ByteWriter(std::endian::big, growth, firstCapacity) {
    writeUShort(headSize);
    writeBytes(std::as_bytes(std::span("MIBLOB", 6)));
    writeByte(0);
    writeByte(wideTexts);
}

void RV_MI_DATA_BLOB::writeString(std::u16string_view text) {
    if (!text.data()) return writeULong(nullText);
    writeULong(static_cast<std::uint32_t>(text.size() + 1));
    for (char16_t unit : text) writeUShort(unit);
    writeUShort(0);
}

// --- Reading

RV_MI_DATA_BLOB_ITER RV_MI_DATA_BLOB_ITER::open(std::span<const std::byte> blob) {
    RV_MI_DATA_BLOB_ITER reader(blob);
    reader.skip(RV_MI_DATA_BLOB::headSize - 1);
    reader.isWide_ = (reader.readByte() & wideTexts) != 0;
    return reader;
}

std::optional<std::u16string> RV_MI_DATA_BLOB_ITER::readString() {
    if (!isWide_) fail();
    std::uint32_t count = readULong();
    if (failed() || count == nullText) return std::nullopt;
    std::span<const std::byte> bytes = readBytes(std::size_t{count} * 2);
    std::u16string text(bytes.size() / 2, u'\0');
    for (std::size_t i = 0; i < text.size(); ++i)
        text[i] = static_cast<char16_t>(static_cast<unsigned>(bytes[2 * i]) << 8 |
                                        static_cast<unsigned>(bytes[2 * i + 1]));
    // The length includes the terminator, but strings of other programs may lack it.
    text.resize(std::min(text.find(u'\0'), text.size()));
    if (failed()) return std::nullopt;
    return text;
}

}  // namespace rowvane
