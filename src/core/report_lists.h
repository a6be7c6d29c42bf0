#pragma once

#include <cstdint>
#include <string>

namespace rowvane {

class RVInstance;

// The names of what a report consists of, separated by tabs. Whoever asks for names wants to use them, so
// columns and objects without one get it now.

std::u16string bandNames(const RVInstance&);

enum class Listed : std::uint8_t { Objects, ObjectsAndColumns };
std::u16string objectNames(RVInstance&, Listed);

void nameColumns(RVInstance&);

}  // namespace rowvane
