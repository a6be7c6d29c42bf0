#pragma once

#include <cstdint>
#include <functional>
#include <utility>

#include "core/control_view.h"

namespace rowvane {

// Stands for the control of a report without a window, and hears of the rows that hosts bring and take away.
class RowWatch : public ControlView {
 public:
    explicit RowWatch(std::function<void()> changed) : changed_(std::move(changed)) {}

    void itemChanged(int, int) override { changed_(); }
    void rowsInserted(int, int) override { changed_(); }
    void rowsRemoved(int, int) override { changed_(); }
    void rowsReplaced() override { changed_(); }
    void objectChanged(RVGob&, int) override { changed_(); }
    void definitionChanged(Effect, std::span<RVGob* const>) override { changed_(); }
    int rowsThatFit() override { return INT32_MAX; }  // all are needed, seen or not

 private:
    std::function<void()> changed_;
};

}  // namespace rowvane
