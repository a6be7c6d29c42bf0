#pragma once

#include <memory>

#include "platform/draw/canvas.h"

namespace rowvane {

class RVRowvaneCtrl;

// A drag operation with the mouse. It only shows its result until the user releases the mouse button. If
// another window captures the mouse before, nothing changes.
class Drag {
 public:
    virtual ~Drag() = default;

    // All points are in coordinates of the window.
    virtual void moveTo(Point) = 0;
    // Called ten times a second, also while the mouse is outside the window.
    virtual void tick(Point) {}
    // Called when the mouse button is released at another place. Event handlers may destroy the control.
    virtual void finish(Point) {}
    virtual void cancel() {}
    // Returns whether the press is also handled as a click.
    virtual bool isClickToo() const { return false; }
    // Paints over the report.
    virtual void paint(Canvas&) const {}
};

// Starts a drag outside the report: of the box that splits the window, or of a margin in the preview. Returns
// null if neither is at this point.
std::unique_ptr<Drag> dragFrame(RVRowvaneCtrl&, Point inWindow);
// Starts a drag of a row or column edge, of an object that can be moved or resized, or of a column in a grid.
// Returns null if there is none.
std::unique_ptr<Drag> dragObject(RVRowvaneCtrl&, Point);
// Starts selecting cells. Ctrl keeps the cells that are selected already, and Shift extends the last block.
// Returns null if cells can't be selected.
std::unique_ptr<Drag> dragCells(RVRowvaneCtrl&, Point);
// Starts a drag in a list, whose current row follows the mouse.
std::unique_ptr<Drag> dragRows(RVRowvaneCtrl&, Point);

}  // namespace rowvane
