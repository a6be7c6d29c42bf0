#pragma once

#include <cstdint>
#include <string>

#include "control/mouse_target.h"

namespace rowvane {

class RVRowvaneCtrl;

// Something that the mouse holds: the edge of a column or row, or an object that may be moved or resized. The
// report changes when it is let go.
class MouseDrag {
 public:
    // False where there is nothing to hold.
    bool begin(RVRowvaneCtrl&, Point);
    bool isRunning() const { return handle_ != RVSizeHandle::None; }
    // The whole object, which can be clicked all the same.
    bool moves() const { return handle_ == RVSizeHandle::Whole; }
    void cancel() { handle_ = RVSizeHandle::None; }
    // False when the mouse didn't move: it was a click.
    bool finish(RVRowvaneCtrl&, Point);

 private:
    void resizeRow(RVRowvaneCtrl&, int distance) const;
    void placeObject(RVRowvaneCtrl&, Point distance) const;

    RVSizeHandle handle_ = RVSizeHandle::None;
    std::u16string object_;  // by name: it may go while it is held
    std::int32_t row_ = -1;
    Point start_;
};

}  // namespace rowvane
