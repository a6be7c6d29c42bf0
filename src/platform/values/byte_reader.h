#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <vector>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"

namespace rowvane {

// From where a reader takes bytes that don't lie in memory, piece by piece.
class ByteSource {
 public:
    virtual ~ByteSource() = default;
    // All of these bytes, or false.
    virtual bool read(std::uint64_t position, std::span<std::byte> to) = 0;
    // Adds bytes there. False where it takes none, or when something stands behind that place already.
    virtual bool append(std::uint64_t /*position*/, std::span<const std::byte>) { return false; }
};

// Reads numbers and values from bytes that may come from anywhere: everything is checked against what is
// left. Once something didn't fit, all further answers are empty and failed() tells so; a caller may look
// once at the end. But counts from such bytes are compared with remaining() before memory is taken for them.
class ByteReader {
 public:
    explicit ByteReader(std::span<const std::byte> bytes, std::endian order = std::endian::little)
        : left_(bytes), swaps_(order != std::endian::native) {}
    // `size` bytes of a source, which has to outlive the reader.
    ByteReader(ByteSource& source, std::uint64_t size, std::endian order = std::endian::little)
        : source_(&source), beyond_(size), swaps_(order != std::endian::native) {}
    ByteReader(ByteReader&&) = default;
    ByteReader& operator=(ByteReader&&) = default;

    void setOrder(std::endian order) { swaps_ = order != std::endian::native; }

    bool failed() const { return failed_; }
    void fail() {
        failed_ = true;
        left_ = {};
        beyond_ = 0;
    }
    std::uint64_t remaining() const { return left_.size() + beyond_; }
    // How many bytes of a source lie behind.
    std::uint64_t position() const { return read_ - left_.size(); }
    bool skip(std::uint64_t size);

    // The next number, which is read again; 0 when there is none.
    std::uint32_t peekULong() {
        if (left_.size() < 4 && !fetch(4)) return 0;
        return numberAt<std::uint32_t>(left_.data());
    }
    std::uint8_t readByte() { return readNumber<std::uint8_t>(); }
    std::uint16_t readUShort() { return readNumber<std::uint16_t>(); }
    std::uint32_t readULong() { return readNumber<std::uint32_t>(); }
    double readDouble() { return std::bit_cast<double>(readNumber<std::uint64_t>()); }
    float readReal() { return std::bit_cast<float>(readULong()); }
    // Fails for one that can't be, so that nobody has to look at it again.
    Decimal readDecimal();
    DateTime readDateTime();
    // Lent until the next call; empty after a failure.
    std::span<const std::byte> readBytes(std::size_t size) {
        if (size > left_.size() && !fetch(size)) return {};
        std::span<const std::byte> bytes = left_.first(size);
        left_ = left_.subspan(size);
        return bytes;
    }

 private:
    template <typename Number>
    Number readNumber() {
        std::span<const std::byte> bytes = readBytes(sizeof(Number));
        return bytes.empty() ? Number() : numberAt<Number>(bytes.data());
    }
    template <typename Number>
    Number numberAt(const std::byte* from) const {
        Number value;
        std::memcpy(&value, from, sizeof value);
        if (!swaps_) return value;
        auto* first = reinterpret_cast<std::byte*>(&value);
        std::reverse(first, first + sizeof value);
        return value;
    }
    bool fetch(std::size_t size);

    std::span<const std::byte> left_;
    ByteSource* source_ = nullptr;
    std::uint64_t beyond_ = 0;  // what the source still has
    std::uint64_t read_ = 0;    // what it has given
    std::vector<std::byte> buffer_;
    bool swaps_;
    bool failed_ = false;
};

// UTF-16 with the least significant byte first, up to a zero if there is one.
std::u16string wideText(std::span<const std::byte> bytes);
void assignWideText(std::u16string& result, std::span<const std::byte> bytes);

}  // namespace rowvane
