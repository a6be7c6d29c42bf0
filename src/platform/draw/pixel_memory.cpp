#include "platform/draw/pixel_memory.h"

#include <sys/mman.h>

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>
#include <new>
#include <utility>

namespace rowvane {

namespace {

// The standard allocator is faster for smaller pictures.
constexpr std::size_t fewPixels = std::size_t{1} << 16;
constexpr std::size_t manyPixels = std::size_t{1} << 22;  // larger blocks are always returned to the system

// The pages of a report usually have the same size. So a few released blocks are kept for the next picture of
// the same size, because new memory from the system takes as much time as painting.
struct Spare {
    std::uint32_t* pixels = nullptr;
    std::size_t count = 0;
};
constinit std::array<Spare, 4> spares;
constinit std::size_t oldestSpare = 0;
constinit std::mutex sparesMutex;

std::uint32_t* takeSpare(std::size_t count) {
    const std::lock_guard lock(sparesMutex);
    const auto found = std::ranges::find(spares, count, &Spare::count);
    return found == spares.end() ? nullptr : std::exchange(*found, {}).pixels;
}

// Stores a block, and returns the oldest one, which the caller must release.
Spare keepSpare(Spare given) {
    const std::lock_guard lock(sparesMutex);
    return std::exchange(spares[oldestSpare++ % spares.size()], given);
}

}  // namespace

std::uint32_t* PixelMemory::allocate(std::size_t count) {
    if (count < fewPixels) return std::allocator<std::uint32_t>().allocate(count);
    if (count > PTRDIFF_MAX / sizeof(std::uint32_t)) throw std::bad_array_new_length();
    if (std::uint32_t* const spare = takeSpare(count)) return spare;
    void* const memory = mmap(nullptr, count * sizeof(std::uint32_t), PROT_READ | PROT_WRITE,
                              MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    return static_cast<std::uint32_t*>(memory);
}

void PixelMemory::deallocate(std::uint32_t* pixels, std::size_t count) {
    if (count < fewPixels) return std::allocator<std::uint32_t>().deallocate(pixels, count);
    const Spare given{pixels, count};
    const Spare leaves = count <= manyPixels ? keepSpare(given) : given;
    if (leaves.pixels) munmap(leaves.pixels, leaves.count * sizeof(std::uint32_t));
}

}  // namespace rowvane
