#pragma once

#include "core/rows/row_reference.h"
#include "paint/hit_test.h"

namespace rowvane {

class RVRowvaneCtrl;

// The record that people mean at a place: none in headers and footers, which belong to all.
RowReference recordAt(const ReportView&, const HitPlace&);

// Where people press in the report. Whoever hears of it may move the rows: the place goes along with the
// record that people saw there.
class PressedPlace {
 public:
    PressedPlace(RVRowvaneCtrl&, Point);

    // Brings the record into sight: also after each call to the owner. False where it is gone.
    bool follow();
    Point at() const { return at_; }

 private:
    std::optional<int> top() const;  // of its line in the window

    RVRowvaneCtrl& control_;
    Point at_;
    const RVBand* band_ = nullptr;
    RowReference record_;
    int top_ = 0;
};

}  // namespace rowvane
