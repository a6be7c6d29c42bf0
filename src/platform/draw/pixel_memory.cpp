#include "platform/draw/pixel_memory.h"

#include <sys/mman.h>

#include <memory>
#include <new>

namespace rowvane {

namespace {

constexpr std::size_t fewPixels = std::size_t{1} << 16;  // for them, the usual allocator is faster

}  // namespace

std::uint32_t* PixelMemory::allocate(std::size_t count) {
    if (count < fewPixels) return std::allocator<std::uint32_t>().allocate(count);
    if (count > PTRDIFF_MAX / sizeof(std::uint32_t)) throw std::bad_array_new_length();
    void* const memory = mmap(nullptr, count * sizeof(std::uint32_t), PROT_READ | PROT_WRITE,
                              MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    return static_cast<std::uint32_t*>(memory);
}

void PixelMemory::deallocate(std::uint32_t* pixels, std::size_t count) {
    if (count < fewPixels)
        std::allocator<std::uint32_t>().deallocate(pixels, count);
    else
        munmap(pixels, count * sizeof(std::uint32_t));
}

}  // namespace rowvane
