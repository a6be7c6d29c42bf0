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

// Writes values as bytes, for rows that are sent to another control or a host program, or stored in a file.
// The bytes begin with a head of 10 bytes. Numbers are written with the most significant byte first.
class RV_MI_DATA_BLOB : public ByteWriter {
 public:
    static constexpr std::size_t headSize = 10;

    RV_MI_DATA_BLOB();

    std::span<const std::byte> content() const { return bytes().subspan(headSize); }
    using ByteWriter::capacity;

    // Writes a string with a terminating zero. A string without data is written as null, which isn't the same
    // as an empty string.
    void writeString(std::u16string_view text);
};

// Reads values that RV_MI_DATA_BLOB has written.
class RV_MI_DATA_BLOB_ITER : public ByteReader {
 public:
    // Begins to read a complete blob with its head. The reader fails if the head is missing.
    static RV_MI_DATA_BLOB_ITER open(std::span<const std::byte> blob);
    // Begins to read values without a head.
    explicit RV_MI_DATA_BLOB_ITER(std::span<const std::byte> content)
        : ByteReader(content, std::endian::big) {}

    // Returns nothing if the string is null, and after an error.
    std::optional<std::u16string> readString();
    // The result refers to the memory of the blob.
    std::span<const std::byte> readCountedBytes() { return readBytes(readULong()); }

 private:
    bool isWide_ = true;
};

}  // namespace rowvane
