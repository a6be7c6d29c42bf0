#pragma once

#include <algorithm>
#include <cstring>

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

inline RVRect toProgram(const Rect& rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

}  // namespace rowvane
