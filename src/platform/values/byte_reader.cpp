/*
 * Refills a reader's buffer from its source and decodes the values that take more than one number.
 * left_ holds the loaded bytes that are still unread, read_ is the source position where loading
 * continues, and beyond_ counts the bytes from there to the end. fetch and skip must change these
 * together, because remaining() and position() are computed from them.
 */
#include "platform/values/byte_reader.h"

#include <array>

namespace rowvane {

namespace {

constexpr std::size_t bufferSize = 64000;

}  // namespace

// Called when left_ is shorter than `size`. With 2 bytes left, 100000 beyond and 4 wanted, the
// buffer becomes 64000 bytes: the 2 old ones and 63998 new ones, which leaves 36002 beyond.
bool ByteReader::fetch(std::size_t size) {
    if (size > remaining() || !source_) {
        fail();
        return false;
    }
    // The remaining bytes may be in buffer_, which is resized below.
    std::vector<std::byte> rest(left_.begin(), left_.end());
    const auto wanted =
        static_cast<std::size_t>(std::min<std::uint64_t>(remaining(), std::max(size, bufferSize)));
    buffer_.resize(wanted);
    std::copy(rest.begin(), rest.end(), buffer_.begin());
    const std::span<std::byte> added = std::span(buffer_).subspan(rest.size());
    if (!source_->read(read_, added)) {
        fail();
        return false;
    }
    read_ += added.size();
    beyond_ -= added.size();
    left_ = buffer_;
    return true;
}

// Passes over bytes that aren't loaded without reading them: with 10 loaded, skipping 30 empties
// left_ and moves read_ on by 20.
bool ByteReader::skip(std::uint64_t size) {
    if (size > remaining()) fail();
    if (failed_) return false;
    const std::size_t here = static_cast<std::size_t>(std::min<std::uint64_t>(size, left_.size()));
    left_ = left_.subspan(here);
    read_ += size - here;
    beyond_ -= size - here;
    return true;
}

Decimal ByteReader::readDecimal() {
    std::array<std::uint16_t, 8> words;
    // Reading word by word applies the byte order to each word, not to the 16 bytes as a whole.
    for (std::uint16_t& word : words) word = readUShort();
    const auto value = std::bit_cast<Decimal>(words);
    if (value.decimals > Decimal::mostDecimals) fail();
    return failed_ ? Decimal() : value;
}

DateTime ByteReader::readDateTime() {
    DateTime value;
    value.microsecond = readULong();
    value.year = static_cast<std::int16_t>(readUShort());
    for (std::uint8_t* part : {&value.month, &value.day, &value.hour, &value.minute, &value.second})
        *part = readByte();
    return failed_ ? DateTime() : value;
}

void assignWideText(std::u16string& result, std::span<const std::byte> bytes) {
    static_assert(std::endian::native == std::endian::little);
    // An odd last byte is dropped: 5 bytes give 2 units.
    result.resize(bytes.size() / 2);
    if (!result.empty()) std::memcpy(result.data(), bytes.data(), 2 * result.size());
    if (std::size_t end = result.find(u'\0'); end != std::u16string::npos) result.resize(end);
}

std::u16string wideText(std::span<const std::byte> bytes) {
    std::u16string text;
    assignWideText(text, bytes);
    return text;
}

}  // namespace rowvane
