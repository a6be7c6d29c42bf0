#include "layout/device_scale.h"

#include "core/instance_registry.h"

namespace rowvane {

DeviceScaleScope::DeviceScaleScope(RVInstance& instance, int dpiX, int dpiY, Zoom zoom)
    : id_(instance.id),
      device_(instance.device),
      zoom_(instance.zoom),
      zoomOf_(zoom),
      scalesForDevice_(instance.scalesForDevice) {
    instance.device.dpiX = dpiX;
    instance.device.dpiY = dpiY;
    if (zoom == Zoom::Off) instance.zoom = 100;
    instance.scalesForDevice = true;
    ++instance.scaleGeneration;
}

DeviceScaleScope::~DeviceScaleScope() {
    RVInstance* instance = findInstance(id_);
    if (!instance) return;
    instance->device = device_;
    if (zoomOf_ == Zoom::Off) instance->zoom = zoom_;
    instance->scalesForDevice = scalesForDevice_;
    ++instance->scaleGeneration;
}

}  // namespace rowvane
