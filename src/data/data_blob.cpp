#include "data/data_blob.h"

#include <algorithm>
#include <bit>

namespace rowvane {

namespace {

constexpr std::size_t firstCapacity = 4096, growth = 8192;
constexpr std::uint32_t nullText = 0xFFFFFFFF;
constexpr std::uint8_t wideTexts = 1;

}  // namespace

// --- Writing
// ------------------------------------------------------------------------------------------------------

RV_MI_DATA_BLOB::RV_MI_DATA_BLOB() : data_(firstCapacity) {
    writeUShort(headSize);
    writeBytes(std::as_bytes(std::span("MIBLOB", 6)));
    writeByte(0);
    writeByte(wideTexts);
}

std::byte* RV_MI_DATA_BLOB::reserve(std::size_t size) {
    std::size_t start = size_;
    size_ += size;
    // In steps, but never so small that a large blob is copied again and again.
    if (size_ > data_.size()) {
        std::size_t missing = std::max(size_ - data_.size(), data_.size() / 2 / growth * growth);
        data_.resize(data_.size() + (missing + growth - 1) / growth * growth);
    }
    return data_.data() + start;
}

void RV_MI_DATA_BLOB::writeDouble(double value) {
    writeNumber(std::bit_cast<std::uint64_t>(value));
}
void RV_MI_DATA_BLOB::writeReal(float value) {
    writeNumber(std::bit_cast<std::uint32_t>(value));
}

void RV_MI_DATA_BLOB::writeDecimal(const RVDecimal& value) {
    for (std::uint16_t word : std::bit_cast<std::array<std::uint16_t, 8>>(value)) writeNumber(word);
}

void RV_MI_DATA_BLOB::writeDateTime(const RVDateTime& value) {
    writeNumber(value.microsecond);
    writeNumber(static_cast<std::uint16_t>(value.year));
    for (std::uint8_t part : {value.month, value.day, value.hour, value.minute, value.second})
        writeNumber(part);
}

void RV_MI_DATA_BLOB::writeString(std::u16string_view text) {
    if (!text.data()) return writeULong(nullText);
    writeULong(static_cast<std::uint32_t>(text.size() + 1));
    for (char16_t unit : text) writeNumber(static_cast<std::uint16_t>(unit));
    writeUShort(0);
}

void RV_MI_DATA_BLOB::writeCountedBytes(std::span<const std::byte> bytes) {
    writeULong(static_cast<std::uint32_t>(bytes.size()));
    writeBytes(bytes);
}

void RV_MI_DATA_BLOB::writeBytes(std::span<const std::byte> bytes) {
    std::copy(bytes.begin(), bytes.end(), reserve(bytes.size()));
}

// --- Reading
// ------------------------------------------------------------------------------------------------------

RV_MI_DATA_BLOB_ITER RV_MI_DATA_BLOB_ITER::open(std::span<const std::byte> blob) {
    RV_MI_DATA_BLOB_ITER reader(blob);
    reader.skip(RV_MI_DATA_BLOB::headSize - 1);
    reader.isWide_ = (reader.readByte() & wideTexts) != 0;
    return reader;
}

std::span<const std::byte> RV_MI_DATA_BLOB_ITER::readBytes(std::size_t size) {
    if (failed_ || size > left_.size()) {
        failed_ = true;
        return {};
    }
    std::span<const std::byte> bytes = left_.first(size);
    left_ = left_.subspan(size);
    return bytes;
}

double RV_MI_DATA_BLOB_ITER::readDouble() {
    return std::bit_cast<double>(readNumber<std::uint64_t>());
}
float RV_MI_DATA_BLOB_ITER::readReal() {
    return std::bit_cast<float>(readNumber<std::uint32_t>());
}

RVDecimal RV_MI_DATA_BLOB_ITER::readDecimal() {
    std::array<std::uint16_t, 8> words;
    for (std::uint16_t& word : words) word = readUShort();
    RVDecimal value = std::bit_cast<RVDecimal>(words);
    if (value.decimals > RVDecimal::mostDecimals) failed_ = true;
    return failed_ ? RVDecimal() : value;
}

RVDateTime RV_MI_DATA_BLOB_ITER::readDateTime() {
    RVDateTime value;
    value.microsecond = readULong();
    value.year = static_cast<std::int16_t>(readUShort());
    for (std::uint8_t* part : {&value.month, &value.day, &value.hour, &value.minute, &value.second})
        *part = readByte();
    return failed_ ? RVDateTime() : value;
}

std::optional<std::u16string> RV_MI_DATA_BLOB_ITER::readString() {
    if (!isWide_) failed_ = true;
    std::uint32_t count = readULong();
    if (failed_ || count == nullText) return std::nullopt;
    std::span<const std::byte> bytes = readBytes(std::size_t{count} * 2);
    std::u16string text(bytes.size() / 2, u'\0');
    for (std::size_t i = 0; i < text.size(); ++i)
        text[i] = static_cast<char16_t>(static_cast<unsigned>(bytes[2 * i]) << 8 |
                                        static_cast<unsigned>(bytes[2 * i + 1]));
    // The terminator counts, but a stranger's text may lack it.
    text.resize(std::min(text.find(u'\0'), text.size()));
    if (failed_) return std::nullopt;
    return text;
}

}  // namespace rowvane
