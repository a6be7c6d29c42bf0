#pragma once

#include <functional>
#include <utility>

#include "core/control_view.h"

namespace rowvane {

// For the object that shows a report inside another one: hears of the rows that hosts bring and take away,
// and may have others for them, for which `bringUpToDate` looks before they ask.
class RowWatch : public ControlView {
 public:
    explicit RowWatch(
        std::function<void()> changed, std::function<void()> bringUpToDate = [] {})
        : changed_(std::move(changed)), bringUpToDate_(std::move(bringUpToDate)) {}

    void itemChanged(int, int) override { changed_(); }
    void rowsInserted(int, int) override { changed_(); }
    void rowsRemoved(int, int) override { changed_(); }
    void rowsReplaced() override { changed_(); }
    void objectChanged(RVGob&, int) override { changed_(); }
    void definitionChanged(Effect, std::span<RVGob* const>) override { changed_(); }
    void bringUpToDate() override { bringUpToDate_(); }

 private:
    std::function<void()> changed_, bringUpToDate_;
};

}  // namespace rowvane
