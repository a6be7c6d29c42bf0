#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace rowvane {

// Gives the memory of large pictures back at once. The usual allocator would keep some for each thread.
struct PixelMemory {
    using value_type = std::uint32_t;
    template <typename>
    struct rebind {
        using other = PixelMemory;  // there is nothing else to keep there
    };
    static std::uint32_t* allocate(std::size_t count);
    static void deallocate(std::uint32_t*, std::size_t count);
    bool operator==(const PixelMemory&) const = default;
};
using Pixels = std::vector<std::uint32_t, PixelMemory>;

}  // namespace rowvane
