#pragma once

#include <functional>
#include <utility>

#include "core/control_view.h"

namespace rowvane {

// Notifies the object that displays a report within another one. `changed` is called when the rows or the
// properties of the report change. `bringUpToDate` is called before the host program uses the report, since
// its rows may be outdated.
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
    void definitionChanged(Effect) override { changed_(); }
    void bringUpToDate() override { bringUpToDate_(); }

 private:
    std::function<void()> changed_, bringUpToDate_;
};

}  // namespace rowvane
