#include "platform/values/byte_writer.h"

#include <array>

namespace rowvane {

void ByteWriter::grow() {
    // Grows by at least half of the current size, so that the content is seldom copied.
    const std::size_t missing = std::max(size_ - data_.size(), data_.size() / 2 / step_ * step_);
    data_.resize(data_.size() + (missing + step_ - 1) / step_ * step_);
}

void ByteWriter::writeDecimal(const Decimal& value) {
    for (std::uint16_t word : std::bit_cast<std::array<std::uint16_t, 8>>(value)) writeNumber(word);
}

void ByteWriter::writeDateTime(const DateTime& value) {
    writeNumber(value.microsecond);
    writeNumber(static_cast<std::uint16_t>(value.year));
    for (std::uint8_t part : {value.month, value.day, value.hour, value.minute, value.second})
        writeNumber(part);
}

void ByteWriter::writeWideText(std::u16string_view text) {
    static_assert(std::endian::native == std::endian::little);
    std::byte* to = reserve(2 * text.size() + 2);
    if (!text.empty()) std::memcpy(to, text.data(), 2 * text.size());
    std::memset(to + 2 * text.size(), 0, 2);
}

}  // namespace rowvane
