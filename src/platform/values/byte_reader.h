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

// A source that a ByteReader reads piece by piece, for bytes that aren't in memory.
class ByteSource {
 public:
    virtual ~ByteSource() = default;
    // Reads exactly as many bytes as `to` has. Returns false if this fails.
    virtual bool read(std::uint64_t position, std::span<std::byte> to) = 0;
    // Writes bytes after the end of the source. Returns false if the source can't be extended, or if it
    // already has bytes at this position.
    virtual bool append(std::uint64_t /*position*/, std::span<const std::byte>) { return false; }
};

// Reads numbers and values from bytes that may be damaged or malicious: every size is checked against the
// remaining bytes. After the first read beyond the end, all functions return 0 or empty values and failed()
// returns true, so a caller can check this once at the end. But before a caller allocates memory for a count
// that it has read, it must compare the count with remaining().
class ByteReader {
 public:
    explicit ByteReader(std::span<const std::byte> bytes, std::endian order = std::endian::little)
        : left_(bytes), swaps_(order != std::endian::native) {}
    // Reads the first `size` bytes of a source, which must outlive the reader.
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
    // Returns the number of bytes of the source that have been read.
    std::uint64_t position() const { return read_ - left_.size(); }
    bool skip(std::uint64_t size);

    // Returns the next number without moving past it, or 0 if there is none.
    std::uint32_t peekULong() {
        if (left_.size() < 4 && !fetch(4)) return 0;
        return numberAt<std::uint32_t>(left_.data());
    }
    std::uint8_t readByte() { return readNumber<std::uint8_t>(); }
    std::uint16_t readUShort() { return readNumber<std::uint16_t>(); }
    std::uint32_t readULong() { return readNumber<std::uint32_t>(); }
    double readDouble() { return std::bit_cast<double>(readNumber<std::uint64_t>()); }
    float readReal() { return std::bit_cast<float>(readULong()); }
    // Fails if the number of decimals is invalid.
    Decimal readDecimal();
    DateTime readDateTime();
    // Returns the next `size` bytes, which stay valid until the next call, or an empty span after a failure.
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
    std::uint64_t beyond_ = 0;  // bytes of the source that aren't in the buffer yet
    std::uint64_t read_ = 0;    // bytes that were read from the source or skipped
    std::vector<std::byte> buffer_;
    bool swaps_;
    bool failed_ = false;
};

// Returns little-endian UTF-16 as a string, up to the first zero if there is one.
std::u16string wideText(std::span<const std::byte> bytes);
void assignWideText(std::u16string& result, std::span<const std::byte> bytes);

}  // namespace rowvane
