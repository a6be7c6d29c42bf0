#pragma once

#include <cstdint>

#include "core/instance.h"

namespace rowvane {

// Converts the lengths of a report for another device than the screen, as long as it lives. It may outlive
// the instance.
class DeviceScaleScope {
 public:
    enum class Zoom : std::uint8_t { OfReport, Off };

    DeviceScaleScope(RVInstance&, int dpiX, int dpiY, Zoom);
    ~DeviceScaleScope();
    DeviceScaleScope(const DeviceScaleScope&) = delete;
    DeviceScaleScope& operator=(const DeviceScaleScope&) = delete;

 private:
    std::uint32_t id_;
    DeviceScale device_;
    std::int32_t zoom_;
    Zoom zoomOf_;
    bool scalesForDevice_;
};

}  // namespace rowvane
