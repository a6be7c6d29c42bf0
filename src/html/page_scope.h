#pragma once

#include "core/instance.h"
#include "core/instance_registry.h"

namespace rowvane {

// While a report is written as a text page, lengths are those of an unzoomed screen and everything stands on
// one page. Expressions may call functions of the host, which may destroy the control.
class PageScope {
 public:
    explicit PageScope(RVInstance& instance)
        : id_(instance.id),
          row_(instance.evaluation.row),
          pages_(instance.evaluation.pages),
          zoom_(instance.zoom),
          preview_(instance.print.preview),
          scalesForDevice_(instance.scalesForDevice) {
        set(instance, nullptr, 100, false, false);
    }
    ~PageScope() {
        RVInstance* instance = findInstance(id_);
        if (!instance) return;
        instance->evaluation.row = row_;
        set(*instance, pages_, zoom_, preview_, scalesForDevice_);
    }
    PageScope(const PageScope&) = delete;
    PageScope& operator=(const PageScope&) = delete;

 private:
    static void set(RVInstance& instance, const RVPageLayout* pages, std::int32_t zoom, bool preview,
                    bool scalesForDevice) {
        instance.evaluation.pages = pages;
        instance.zoom = zoom;
        instance.print.preview = preview;
        instance.scalesForDevice = scalesForDevice;
        ++instance.scaleGeneration;
    }

    std::uint32_t id_;
    std::int32_t row_;
    const RVPageLayout* pages_;
    std::int32_t zoom_;
    bool preview_, scalesForDevice_;
};

}  // namespace rowvane
