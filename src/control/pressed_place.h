#pragma once

#include "core/rows/row_reference.h"
#include "paint/hit_test.h"

namespace rowvane {

class RVRowvaneCtrl;

// Returns the record at a place. Headers and footers of the page belong to no record.
RowReference recordAt(const ReportView&, const HitPlace&);

// The place of a mouse press in the report. Event handlers may move rows during the click. The place then
// moves with the record that the user has pressed.
class PressedPlace {
 public:
    PressedPlace(RVRowvaneCtrl&, Point);

    // Scrolls to the record if necessary, and updates the place. Must be called after each event. Returns
    // false if the record no longer exists.
    bool follow();
    Point at() const { return at_; }

 private:
    std::optional<int> top() const;  // of the line of the record, in the window

    RVRowvaneCtrl& control_;
    Point at_;
    const RVBand* band_ = nullptr;
    RowReference record_;
    int top_ = 0;
};

}  // namespace rowvane
