#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <vector>

#include "core/rows/spill_file.h"

namespace rowvane {

// Allocates memory for rows and their strings. Small blocks are cut from large chunks, and released
// individually or all at once. With a spill file, the chunks are in this file. If the disk is full, new
// chunks are in memory.
class RowMemory {
 public:
    RowMemory() = default;
    explicit RowMemory(std::unique_ptr<RVSpillFile> file) : file_(std::move(file)) {}

    bool isOnDisk() const { return file_ != nullptr; }

    // The block is aligned for values of all types.
    void* allocate(std::size_t size) {
        std::size_t kind = sizeKind(size);
        if (kind < free_.size() && free_[kind]) {
            void* block = free_[kind];
            free_[kind] = *static_cast<void**>(block);
            return block;
        }
        size = sizeOfKind(kind);
        if (size > left_) return allocateFromNewChunk(size);
        void* block = next_;
        next_ += size;
        left_ -= size;
        return block;
    }
    void release(void* block, std::size_t size) {
        std::size_t kind = sizeKind(size);
        if (kind >= free_.size()) free_.resize(kind + 1);
        *static_cast<void**>(block) = free_[kind];
        free_[kind] = block;
    }
    void releaseAll();

    struct Usage {
        std::size_t total, chunks, free;
    };
    Usage usage() const;
    // The minimum size of new chunks.
    std::int32_t leastChunk = 0;

 private:
    // Sizes are rounded up: to a multiple of 8 bytes up to 1 KB, and above to one of four steps between two
    // powers of two.
    static constexpr std::size_t smallKinds = 128, smallMost = smallKinds * 8;
    static std::size_t sizeKind(std::size_t size) {
        return size <= smallMost ? (size + 7) / 8 : largeKind(size);
    }
    static std::size_t sizeOfKind(std::size_t kind) {
        return kind <= smallKinds ? kind * 8 : sizeOfLargeKind(kind);
    }
    static std::size_t largeKind(std::size_t size);
    static std::size_t sizeOfLargeKind(std::size_t kind);
    void* allocateFromNewChunk(std::size_t size);
    std::byte* newChunk(std::size_t size);

    std::unique_ptr<RVSpillFile> file_;
    struct FreeChunk {
        void operator()(std::byte* chunk) const { std::free(chunk); }
    };
    std::vector<std::unique_ptr<std::byte, FreeChunk>> chunks_;
    std::byte* next_ = nullptr;
    std::size_t left_ = 0;
    std::size_t chunkSize_ = 0;
    std::size_t total_ = 0, chunkCount_ = 0;
    std::vector<void*> free_;  // released blocks by size kind; each one begins with the address of the next
};

}  // namespace rowvane
