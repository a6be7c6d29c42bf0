#include "core/rows/row_memory.h"

#include <sys/mman.h>

#include <algorithm>
#include <bit>
#include <new>
#include <utility>

namespace rowvane {

namespace {

// The first chunk is small, because nested reports have many small sets of rows.
constexpr std::size_t firstChunk = 2 << 10, largestChunk = 4 << 20, largePage = 2 << 20;

}  // namespace

std::size_t RowMemory::largeKind(std::size_t size) {
    std::size_t power = std::bit_width(size - 1) - 1;  // 2^power < size <= 2^(power + 1)
    std::size_t step = std::size_t{1} << (power - 2);
    return smallKinds + 4 * (power - 10) + (size - (std::size_t{1} << power) + step - 1) / step;
}

std::size_t RowMemory::sizeOfLargeKind(std::size_t kind) {
    std::size_t steps = kind - smallKinds;
    return (4 + steps % 4) << (steps / 4 + 8);
}

std::byte* RowMemory::newChunk(std::size_t size) {
    total_ += size;
    ++chunkCount_;
    if (file_) {
        std::span<std::byte> piece = file_->extend(size);
        if (!piece.empty()) return piece.data();
    }
    // Use large pages if the system supports them: rows fill the whole chunk, and allocating many small pages
    // takes time.
    const bool isLarge = size >= largestChunk;
    const std::size_t alignment = isLarge ? largePage : alignof(std::max_align_t);
    const std::size_t whole = (size + alignment - 1) / alignment * alignment;
    std::unique_ptr<std::byte, FreeChunk> chunk(
        static_cast<std::byte*>(std::aligned_alloc(alignment, whole)));
    if (!chunk) throw std::bad_alloc();
    if (isLarge) madvise(chunk.get(), whole, MADV_HUGEPAGE);
    return chunks_.emplace_back(std::move(chunk)).get();
}

void* RowMemory::allocateFromNewChunk(std::size_t size) {
    // Large blocks get their own chunk, so that the rest of the current one isn't wasted.
    if (size > largestChunk / 4) return newChunk(size);
    const std::size_t least = std::max(firstChunk, static_cast<std::size_t>(leastChunk));
    chunkSize_ = std::clamp(std::max(chunkSize_ * 2, size * 4), least, largestChunk);
    std::byte* block = newChunk(chunkSize_);
    next_ = block + size;
    left_ = chunkSize_ - size;
    return block;
}

void RowMemory::releaseAll() {
    if (file_) file_->truncate();
    chunks_.clear();
    next_ = nullptr;
    left_ = chunkSize_ = total_ = chunkCount_ = 0;
    free_.clear();
}

RowMemory::Usage RowMemory::usage() const {
    std::size_t free = left_;
    for (std::size_t kind = 0; kind < free_.size(); ++kind)
        for (void* block = free_[kind]; block; block = *static_cast<void**>(block)) free += sizeOfKind(kind);
    return {total_, chunkCount_, free};
}

}  // namespace rowvane
