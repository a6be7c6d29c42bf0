#pragma once

#include <cstdint>

#include "core/instance.h"

namespace rowvane {

// The maximum rounding error on a page. Each length is rounded separately, so several of them together can be
// a few pixels larger than the page that they fill. 0 on a screen.
int roundingOnPaper(const RVInstance&);

// Converts the lengths of a report for a device other than the screen during its lifetime. It can outlive the
// instance.
class DeviceScaleScope {
 public:
    enum class Zoom : std::uint8_t { OfReport, Off };
    // OfScreen enlarges the lengths of the screen. OfDevice uses the full resolution of the device.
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
