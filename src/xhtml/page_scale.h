#pragma once

#include <string>
#include <string_view>

#include "layout/device_scale.h"
#include "xhtml/cell_style.h"

namespace rowvane {

// Sets the scale of a report to the units of its XHTML page, while the page is written.
class PageScale {
 public:
    explicit PageScale(RVInstance& instance) : PageScale(instance, PageUnits(instance).perInch) {}

 private:
    PageScale(RVInstance& instance, int perInch)
        : scale_(instance, perInch, perInch, DeviceScaleScope::Zoom::Off, DeviceScaleScope::Steps::OfDevice) {
    }

    DeviceScaleScope scale_;
};

// Returns the prefix for the classes and fields of a control, such as "orders_". Names that host programs
// generate for controls are shortened.
inline std::u16string prefixOf(std::u16string_view control) {
    constexpr std::u16string_view made = u"objWebRowvaneControl";
    if (!control.starts_with(made)) return std::u16string(control).append(u"_");
    return std::u16string(u"rv").append(control.substr(made.size())).append(u"_");
}

}  // namespace rowvane
