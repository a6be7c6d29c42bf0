#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"

namespace rowvane {

// Values as bytes, for rows that travel between controls, to a host or into a file. A head of 10 bytes comes
// first; numbers have their most significant byte first.
class RV_MI_DATA_BLOB {
 public:
    static constexpr std::size_t headSize = 10;

    RV_MI_DATA_BLOB();

    std::span<const std::byte> bytes() const { return {data_.data(), size_}; }
    std::span<const std::byte> content() const { return bytes().subspan(headSize); }
    std::size_t capacity() const { return data_.size(); }

    void writeByte(std::uint8_t value) { writeNumber(value); }
    void writeBool(bool value) { writeNumber<std::uint8_t>(value); }
    void writeUShort(std::uint16_t value) { writeNumber(value); }
    void writeULong(std::uint32_t value) { writeNumber(value); }
    void writeDouble(double value);
    void writeReal(float value);
    void writeDecimal(const RVDecimal& value);
    void writeDateTime(const RVDateTime& value);
    // With its terminating zero; a text without data is null and differs from an empty one.
    void writeString(std::u16string_view text);
    void writeCountedBytes(std::span<const std::byte> bytes);
    void writeBytes(std::span<const std::byte> bytes);

 private:
    template <typename Number>
    void writeNumber(Number value) {
        std::byte* to = reserve(sizeof value);
        for (std::size_t i = sizeof value; i-- > 0; value = static_cast<Number>(value >> 7 >> 1))
            to[i] = static_cast<std::byte>(value);
    }
    std::byte* reserve(std::size_t size);

    std::vector<std::byte> data_;
    std::size_t size_ = 0;
};

// Reads such bytes, which may come from anywhere: every value is checked against what is left. Once something
// didn't fit, all further answers are empty and `failed()` tells so; a caller may look once at the end.
class RV_MI_DATA_BLOB_ITER {
 public:
    // A whole blob, with its head; fails when there is none.
    static RV_MI_DATA_BLOB_ITER open(std::span<const std::byte> blob);
    // Values without a head.
    explicit RV_MI_DATA_BLOB_ITER(std::span<const std::byte> content) : left_(content) {}

    bool failed() const { return failed_; }
    std::size_t remaining() const { return left_.size(); }
    bool skip(std::size_t size) { return !readBytes(size).empty() || (size == 0 && !failed_); }

    std::uint8_t readByte() { return readNumber<std::uint8_t>(); }
    bool readBool() { return readByte() == 1; }
    std::uint16_t readUShort() { return readNumber<std::uint16_t>(); }
    std::uint32_t readULong() { return readNumber<std::uint32_t>(); }
    double readDouble();
    float readReal();
    RVDecimal readDecimal();
    RVDateTime readDateTime();
    // Nothing for a null text, and after a failure.
    std::optional<std::u16string> readString();
    // Lent from the blob.
    std::span<const std::byte> readCountedBytes() { return readBytes(readULong()); }
    std::span<const std::byte> readBytes(std::size_t size);

 private:
    template <typename Number>
    Number readNumber() {
        Number value = 0;
        for (std::byte byte : readBytes(sizeof value))
            value = static_cast<Number>(value << 7 << 1 | static_cast<Number>(byte));
        return value;
    }

    std::span<const std::byte> left_;
    bool isWide_ = true;
    bool failed_ = false;
};

}  // namespace rowvane
