#pragma once

#include <cstdint>
#include <string>

namespace rowvane {

class RVBand;
class RVInstance;

// The names of what a report consists of, separated by tabs. Whoever asks for names wants to use them, so
// columns and objects without one get it now.

std::u16string bandNames(const RVInstance&);
// That of one band. Group headers of a tree are its levels.
std::u16string bandName(const RVInstance&, const RVBand&);

enum class Listed : std::uint8_t { Objects, ObjectsAndColumns };
std::u16string objectNames(RVInstance&, Listed);

void nameColumns(RVInstance&);

}  // namespace rowvane
