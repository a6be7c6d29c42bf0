#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace rowvane {

// An allocator that returns the memory of large pictures to the system. The standard allocator would keep
// some of it for each thread.
struct PixelMemory {
    using value_type = std::uint32_t;
    template <typename>
    struct rebind {
        using other = PixelMemory;  // only pixels are stored
    };
    static std::uint32_t* allocate(std::size_t count);
    static void deallocate(std::uint32_t*, std::size_t count);
    bool operator==(const PixelMemory&) const = default;
};
using Pixels = std::vector<std::uint32_t, PixelMemory>;

}  // namespace rowvane
