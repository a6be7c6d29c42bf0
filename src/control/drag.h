#pragma once

#include <memory>

#include "platform/draw/canvas.h"

namespace rowvane {

class RVRowvaneCtrl;

// Something that people hold with the mouse. Nothing changes before they let go: until then they see where it
// would go. Whoever loses the mouse forgets the drag, and nothing has happened.
class Drag {
 public:
    virtual ~Drag() = default;

    // Points are those of the window.
    virtual void moveTo(Point) = 0;
    // Ten times a second, wherever the mouse is.
    virtual void tick(Point) {}
    // Where the mouse moved in between. The owner is told and may end the control.
    virtual void finish(Point) {}
    virtual void cancel() {}
    // What is held can be clicked all the same.
    virtual bool isClickToo() const { return false; }
    // Over the report.
    virtual void paint(Canvas&) const {}
};

// A press beside the report: on the box that splits the window, or on a margin in the preview. Null for none.
std::unique_ptr<Drag> dragFrame(RVRowvaneCtrl&, Point inWindow);
// On the edge of a column or row, on an object that may be moved, on a column of a grid.
std::unique_ptr<Drag> dragObject(RVRowvaneCtrl&, Point);
// On cells that are selected, not edited. Ctrl keeps what was selected, Shift goes on with the last of it.
std::unique_ptr<Drag> dragCells(RVRowvaneCtrl&, Point);
// In a list, whose current row goes along with the mouse.
std::unique_ptr<Drag> dragRows(RVRowvaneCtrl&, Point);

}  // namespace rowvane
