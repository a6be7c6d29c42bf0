#pragma once

#include <cstdint>
#include <string>

namespace rowvane {

class RVBand;
class RVInstance;

// These functions return the names of the parts of a report, separated by tabs. Columns and objects without a
// name get one, so that the caller can refer to them.

std::u16string bandNames(const RVInstance&);
// Returns the name of one band. In a tree, group headers have the names of its levels.
std::u16string bandName(const RVInstance&, const RVBand&);

enum class Listed : std::uint8_t { Objects, ObjectsAndColumns };
std::u16string objectNames(RVInstance&, Listed);

void nameColumns(RVInstance&);

}  // namespace rowvane
