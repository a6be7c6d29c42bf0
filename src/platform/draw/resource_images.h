#pragma once

#include "platform/draw/image.h"

namespace rowvane {

// The small pictures that the library brings along, by number: 1 and 2 dots for fill patterns, 10 a hand that
// points to a row, 200 to 218 the buttons' own pictures. Empty for other numbers.
const Image& resourceImage(int id);

}  // namespace rowvane
