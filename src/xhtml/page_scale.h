#pragma once

#include <string>
#include <string_view>

#include "layout/device_scale.h"
#include "xhtml/cell_style.h"

namespace rowvane {

// While a report is written as an XHTML page, its lengths are those of the page.
class PageScale {
 public:
    explicit PageScale(RVInstance& instance) : PageScale(instance, PageUnits(instance).perInch) {}

 private:
    PageScale(RVInstance& instance, int perInch)
        : scale_(instance, perInch, perInch, DeviceScaleScope::Zoom::Off, DeviceScaleScope::Steps::OfDevice) {
    }

    DeviceScaleScope scale_;
};

// How the classes and fields of a control begin: "orders_". Controls that a page of a program made have a
// shorter one.
inline std::u16string prefixOf(std::u16string_view control) {
    constexpr std::u16string_view made = u"objWebRowvaneControl";
    if (!control.starts_with(made)) return std::u16string(control).append(u"_");
    return std::u16string(u"rv").append(control.substr(made.size())).append(u"_");
}

}  // namespace rowvane
