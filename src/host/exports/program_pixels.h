#pragma once

#include <algorithm>
#include <cstddef>

#include "platform/draw/image.h"
#include "platform/draw/region.h"
#include "rowvane/rowvane.h"

// Functions for pixels in the memory of a host program.

namespace rowvane {

inline bool isDevice(const RVPixels* device) {
    return device && device->pixels && device->width > 0 && device->height > 0 &&
           device->stride >= device->width;
}

inline Image readPixels(const RVPixels& device) {
    Image image{device.width, device.height, {}};
    image.pixels.reserve(static_cast<std::size_t>(device.width) * static_cast<std::size_t>(device.height));
    for (std::ptrdiff_t y = 0; y < device.height; ++y) {
        const std::uint32_t* row = device.pixels + y * device.stride;
        image.pixels.insert(image.pixels.end(), row, row + device.width);
    }
    return image;
}

inline void writePixels(const RVPixels& device, const Image& image, const Region& painted) {
    for (const Rect& part : painted.rectangles()) {
        const Rect area = intersect(part, image.bounds());
        for (std::ptrdiff_t y = area.top; y < area.bottom; ++y)
            std::copy_n(image.pixels.data() + y * image.width + area.left, area.width(),
                        device.pixels + y * device.stride + area.left);
    }
}

}  // namespace rowvane
