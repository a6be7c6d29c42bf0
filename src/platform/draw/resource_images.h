#pragma once

#include "platform/draw/image.h"

namespace rowvane {

// Returns a small built-in picture: 1 and 2 are dots for fill patterns, 10 is a hand that points to a row,
// 200 to 218 are the pictures of buttons. Returns an empty image for other numbers.
const Image& resourceImage(int id);

}  // namespace rowvane
