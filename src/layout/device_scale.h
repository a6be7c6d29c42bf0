#pragma once

#include <cstdint>

#include "core/instance.h"

namespace rowvane {

// Lengths are converted one by one. So many pixels may be missing where several together fill a page; none on
// a screen.
int roundingOnPaper(const RVInstance&);

// Converts the lengths of a report for another device than the screen, as long as it lives. It may outlive
// the instance.
class DeviceScaleScope {
 public:
    enum class Zoom : std::uint8_t { OfReport, Off };
    // Lengths are those of the screen, enlarged, or as exact as the device has them.
    enum class Steps : std::uint8_t { OfScreen, OfDevice };

    DeviceScaleScope(RVInstance&, int dpiX, int dpiY, Zoom, Steps = Steps::OfScreen);
    ~DeviceScaleScope();
    DeviceScaleScope(const DeviceScaleScope&) = delete;
    DeviceScaleScope& operator=(const DeviceScaleScope&) = delete;

 private:
    std::uint32_t id_;
    DeviceScale screen_, device_;
    std::int32_t zoom_;
    Zoom zoomOf_;
    bool scalesForDevice_;
};

}  // namespace rowvane
