#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "platform/values/byte_reader.h"

namespace rowvane {

// The bytes of a stream: in memory when they were written here, otherwise where the storage was opened. Many of
// them go to the file of the storage at once, where it has one.
class StreamBytes {
 public:
    StreamBytes() = default;
    StreamBytes(std::shared_ptr<ByteSource> source, std::uint64_t start, std::uint64_t size)
        : source_(std::move(source)), start_(start), size_(size) {}
    // None yet; `home` takes them at `start` when they are many.
    StreamBytes(std::shared_ptr<ByteSource> home, std::uint64_t start) : home_(std::move(home)), start_(start) {}

    std::uint64_t size() const { return size_; }
    // False when they can't be read any more.
    bool read(std::uint64_t position, std::span<std::byte> to) const;
    // All of them, piece by piece, as long as the answer is true. False also when they can't be read.
    bool visit(const std::function<bool(std::span<const std::byte>)>& visitor) const;
    bool append(std::span<const std::byte> bytes);
    // Cuts the end off, or adds zeros.
    bool resize(std::uint64_t size);
    // Whether they lie in that source. Those that don't stand at `start` there are taken into memory before.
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
    std::vector<Piece> pieces_;  // so that a long stream is never copied when it grows
};

}  // namespace rowvane
