#pragma once

#include <algorithm>
#include <cstring>
#include <memory>
#include <mutex>

#include "platform/draw/geometry.h"
#include "rowvane/types.h"

// Structs that are passed between the library and host programs.

namespace rowvane {

// Copies a struct that begins with its size. The host program may have been built with another version of the
// library, in which the struct is shorter or longer. Missing members are 0.
template <typename Struct>
Struct knownPart(const Struct& given) {
    Struct known{};
    std::memcpy(&known, &given, std::min<std::size_t>(given.size, sizeof known));
    return known;
}

// Stores a set of functions that the host program has registered. Work that has begun, perhaps in other
// threads, continues to use the functions that were registered before. The pointer is null if there are none.
template <typename Struct>
class ProgramFunctions {
 public:
    using Pointer = std::shared_ptr<const Struct>;

    void set(Pointer functions) {
        std::lock_guard lock(mutex_);
        functions_.swap(functions);
    }
    Pointer get() const {
        std::lock_guard lock(mutex_);
        return functions_;
    }

 private:
    mutable std::mutex mutex_;
    Pointer functions_;
};

inline RVRect toProgram(const Rect& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

}  // namespace rowvane
