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

// Writes numbers and values in the form that ByteReader reads.
class ByteWriter {
 public:
    // The memory grows in multiples of `step` bytes. `first` bytes are allocated at once.
    explicit ByteWriter(std::endian order = std::endian::little, std::size_t step = 256,
                        std::size_t first = 0)
        : data_(first), step_(step), swaps_(order != std::endian::native) {}

    std::span<const std::byte> bytes() const { return {data_.data(), size_}; }
    std::size_t size() const { return size_; }
    // Keeps the memory for the next content.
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
    // Writes little-endian UTF-16, whatever the byte order of the numbers, with a terminating zero.
    void writeWideText(std::u16string_view text);
    // Overwrites a number, such as a length that wasn't known before.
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
