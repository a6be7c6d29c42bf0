#pragma once

#include "platform/draw/image.h"

namespace rowvane {

// Lays a picture on a side or shows it from behind: it is mirrored, and then its axes change places.
struct ImageTurn {
    bool swapsAxes = false;
    bool mirrorsX = false;
    bool mirrorsY = false;

    bool operator==(const ImageTurn&) const = default;
};
Image turned(const Image& image, ImageTurn turn);

}  // namespace rowvane
