#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "platform/values/byte_reader.h"

namespace rowvane {

// The bytes of a stream: in memory when they were written here, otherwise where the storage was opened.
class StreamBytes {
 public:
    StreamBytes() = default;
    StreamBytes(std::shared_ptr<ByteSource> source, std::uint64_t start, std::uint64_t size)
        : source_(std::move(source)), start_(start), size_(size) {}

    std::uint64_t size() const { return size_; }
    // False when they can't be read any more.
    bool read(std::uint64_t position, std::span<std::byte> to) const;
    // All of them, piece by piece, as long as the answer is true. False also when they can't be read.
    bool visit(const std::function<bool(std::span<const std::byte>)>& visitor) const;
    bool append(std::span<const std::byte> bytes);
    // Cuts the end off, or adds zeros.
    bool resize(std::uint64_t size);

 private:
    struct Piece {
        std::uint64_t start;
        std::vector<std::byte> bytes;
    };
    bool bringIntoMemory();

    std::shared_ptr<ByteSource> source_;
    std::uint64_t start_ = 0, size_ = 0;
    std::vector<Piece> pieces_;  // so that a long stream is never copied when it grows
};

}  // namespace rowvane
