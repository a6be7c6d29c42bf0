#include "layout/device_scale.h"

#include "core/instance_registry.h"

namespace rowvane {

int roundingOnPaper(const RVInstance& instance) {
    constexpr int partOfInch = 200;
    return (instance.scalesForDevice ? instance.device : instance.screen).dpiY / partOfInch;
}

DeviceScaleScope::DeviceScaleScope(RVInstance& instance, int dpiX, int dpiY, Zoom zoom, Steps steps)
    : id_(instance.id),
      screen_(instance.screen),
      device_(instance.device),
      zoom_(instance.zoom),
      zoomOf_(zoom),
      scalesForDevice_(instance.scalesForDevice) {
    instance.device = {.dpiX = dpiX, .dpiY = dpiY};
    if (steps == Steps::OfDevice) instance.screen = instance.device;
    if (zoom == Zoom::Off) instance.zoom = 100;
    instance.scalesForDevice = true;
    ++instance.scaleGeneration;
}

DeviceScaleScope::~DeviceScaleScope() {
    RVInstance* instance = findInstance(id_);
    if (!instance) return;
    instance->screen = screen_;
    instance->device = device_;
    if (zoomOf_ == Zoom::Off) instance->zoom = zoom_;
    instance->scalesForDevice = scalesForDevice_;
    ++instance->scaleGeneration;
}

}  // namespace rowvane
