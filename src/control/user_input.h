#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "control/mouse_drag.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace rowvane {

class RVColumnGob;
class RVInstance;
class RVRowvaneCtrl;
enum class RVNotifyCode : std::uint16_t;

// Tells the owner of a key before anybody answers it.
void tellOfKey(RVInstance&, int key);

// What people do to a control with mouse and keyboard. The owner is told and may end the control at any time:
// InstanceGone.
class UserInput {
 public:
    explicit UserInput(RVRowvaneCtrl& control) : control_(control) {}

    // None for messages that don't come from people.
    std::optional<LResult> handle(unsigned message, WParam, LParam);

    // The open list of a drop-down cell, a window of its own.
    WindowHandle list() const { return list_; }
    void closeList();

    // What the mouse has to do with, while the owner is told of it.
    struct Clicked {
        int row = -1;    // from 1; 0 beside the rows
        int column = 0;  // that the object shows
    };
    const Clicked& clicked() const { return clicked_; }

 private:
    LResult key(int key);
    bool moveByKey(int key);
    LResult character(char16_t unit, LParam);
    bool accessKey(char16_t unit);
    LResult press(Point);
    LResult release(Point);
    LResult doubleClick(Point);
    bool editDocument(Point);
    LResult tellOwner(RVNotifyCode, Point);
    void wheel(int distance);
    void scrollBar(unsigned message, Pane, int code, int thumb);

    void enterCellAt(Point);
    void clickCell(const RVColumnGob&, Point);
    void toggle(const RVColumnGob&);
    void chooseEntry(const RVColumnGob&, int entry);
    bool stepThroughList(const RVColumnGob&, int step);
    void openList();
    void putIntoItem(const std::u16string& data);

    RVInstance& instance() const;
    const RVColumnGob* currentColumn() const;

    RVRowvaneCtrl& control_;
    WindowHandle list_;
    MouseDrag drag_;
    Clicked clicked_;
    int wheelRest_ = 0;  // of a notch that isn't full yet
};

}  // namespace rowvane
