#pragma once

#include "platform/draw/image.h"

namespace rowvane {

// A rotation by a multiple of 90 degrees, and possibly a reflection: the picture is first mirrored, then its
// axes are swapped.
struct ImageTurn {
    bool swapsAxes = false;
    bool mirrorsX = false;
    bool mirrorsY = false;

    bool operator==(const ImageTurn&) const = default;
};
Image turned(const Image& image, ImageTurn turn);

}  // namespace rowvane
