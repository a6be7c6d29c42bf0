#pragma once

#include <algorithm>
#include <cstring>
#include <memory>
#include <mutex>

#include "platform/draw/geometry.h"
#include "rowvane/types.h"

// Structs that the library and programs hand each other.

namespace rowvane {

// What both sides know of one that begins with its size: the program may be built with another version.
template <typename Struct>
Struct knownPart(const Struct& given) {
    Struct known{};
    std::memcpy(&known, &given, std::min<std::size_t>(given.size, sizeof known));
    return known;
}

// The functions that a program sets for whatever begins from now on. Other threads may still be at work with
// those that were set before. Null: none.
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
