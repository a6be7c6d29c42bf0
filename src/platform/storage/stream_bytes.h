#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "platform/values/byte_reader.h"

namespace rowvane {

// The content of a stream. New content is in memory, or, if there is much of it and the storage has a file,
// in this file. The content of an opened storage remains in its source.
class StreamBytes {
 public:
    StreamBytes() = default;
    StreamBytes(std::shared_ptr<ByteSource> source, std::uint64_t start, std::uint64_t size)
        : source_(std::move(source)), start_(start), size_(size) {}
    // Creates an empty stream. If it grows large, it is written to `home` from position `start`.
    StreamBytes(std::shared_ptr<ByteSource> home, std::uint64_t start)
        : home_(std::move(home)), start_(start) {}

    std::uint64_t size() const { return size_; }
    // Returns false if the content can't be read.
    bool read(std::uint64_t position, std::span<std::byte> to) const;
    // Calls `visitor` for each piece of the content. Returns false if `visitor` returns false, or if the
    // content can't be read.
    bool visit(const std::function<bool(std::span<const std::byte>)>& visitor) const;
    bool append(std::span<const std::byte> bytes);
    // Truncates the content, or extends it with zeros.
    bool resize(std::uint64_t size);
    // Returns true if the content is stored in this source.
    bool isIn(const ByteSource* source) const { return source_ && source_.get() == source; }
    bool leaveWrongPlace(const ByteSource* source, std::uint64_t start) {
        return !isIn(source) || start_ == start || bringIntoMemory();
    }

 private:
    struct Piece {
        std::uint64_t start;
        std::vector<std::byte> bytes;
    };
    bool bringIntoMemory();
    void moveHome();

    std::shared_ptr<ByteSource> source_, home_;
    std::uint64_t start_ = 0, size_ = 0;
    std::vector<Piece> pieces_;  // pieces, so that a long stream isn't copied when it grows
};

}  // namespace rowvane
