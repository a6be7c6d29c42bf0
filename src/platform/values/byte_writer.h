#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <vector>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"

namespace rowvane {

// Numbers and values one behind the other, as ByteReader reads them.
class ByteWriter {
 public:
    // Memory is taken in steps of so many bytes, the first at once.
    explicit ByteWriter(std::endian order = std::endian::little, std::size_t step = 256,
                        std::size_t first = 0)
        : data_(first), step_(step), swaps_(order != std::endian::native) {}

    std::span<const std::byte> bytes() const { return {data_.data(), size_}; }
    std::size_t size() const { return size_; }
    // The memory stays, for what is written next.
    void clear() { size_ = 0; }

    void writeByte(std::uint8_t value) { writeNumber(value); }
    void writeUShort(std::uint16_t value) { writeNumber(value); }
    void writeULong(std::uint32_t value) { writeNumber(value); }
    void writeDouble(double value) { writeNumber(std::bit_cast<std::uint64_t>(value)); }
    void writeReal(float value) { writeNumber(std::bit_cast<std::uint32_t>(value)); }
    void writeDecimal(const Decimal& value);
    void writeDateTime(const DateTime& value);
    void writeBytes(std::span<const std::byte> bytes) {
        if (!bytes.empty()) std::memcpy(reserve(bytes.size()), bytes.data(), bytes.size());
    }
    // UTF-16 with the least significant byte first in either order, and a zero behind it.
    void writeWideText(std::u16string_view text);
    // In place of one that stands there, such as a length that wasn't known yet.
    void writeULongAt(std::size_t position, std::uint32_t value) { put(data_.data() + position, value); }

 protected:
    std::byte* reserve(std::size_t size) {
        const std::size_t start = size_;
        size_ += size;
        if (size_ > data_.size()) grow();
        return data_.data() + start;
    }
    std::size_t capacity() const { return data_.size(); }

 private:
    template <typename Number>
    void put(std::byte* to, Number value) {
        std::memcpy(to, &value, sizeof value);
        if (swaps_) std::reverse(to, to + sizeof value);
    }
    template <typename Number>
    void writeNumber(Number value) {
        put(reserve(sizeof value), value);
    }
    void grow();

    std::vector<std::byte> data_;
    std::size_t size_ = 0;
    std::size_t step_;
    bool swaps_;
};

}  // namespace rowvane
