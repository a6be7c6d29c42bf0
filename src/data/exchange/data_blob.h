#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/values/byte_reader.h"
#include "platform/values/byte_writer.h"

namespace rowvane {

// Values as bytes, for rows that travel between controls, to a host or into a file. A head of 10 bytes comes
// first; numbers have their most significant byte first.
class RV_MI_DATA_BLOB : public ByteWriter {
 public:
    static constexpr std::size_t headSize = 10;

    RV_MI_DATA_BLOB();

    std::span<const std::byte> content() const { return bytes().subspan(headSize); }
    using ByteWriter::capacity;

    // With its terminating zero; a text without data is null and differs from an empty one.
    void writeString(std::u16string_view text);
};

// Reads such bytes.
class RV_MI_DATA_BLOB_ITER : public ByteReader {
 public:
    // A whole blob, with its head; fails when there is none.
    static RV_MI_DATA_BLOB_ITER open(std::span<const std::byte> blob);
    // Values without a head.
    explicit RV_MI_DATA_BLOB_ITER(std::span<const std::byte> content)
        : ByteReader(content, std::endian::big) {}

    // Nothing for a null text, and after a failure.
    std::optional<std::u16string> readString();
    // Lent from the blob.
    std::span<const std::byte> readCountedBytes() { return readBytes(readULong()); }

 private:
    bool isWide_ = true;
};

}  // namespace rowvane
