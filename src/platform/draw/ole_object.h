#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/result.h"

namespace rowvane {

class Canvas;

// An object of another program inside a report. That program isn't there: the object keeps its contents byte
// for byte and shows where it stands.
class OleObject {
 public:
    explicit OleObject(std::u16string clientName) : clientName(std::move(clientName)) {}

    std::vector<std::byte> contents;
    std::u16string clientName;
    int displayType = 0;
    int contentsAllowed = 0;
    int linkUpdate = 0;
    Rect place;  // where it was drawn last

    bool canDraw() const { return !contents.empty(); }
    // A grey frame with the client's name.
    void draw(Canvas& canvas, const Rect& rectangle);
    bool isHit(Point point) const { return place.contains(point); }

    // Editing needs the object's own program.
    Status activate() const { return Error{-1, u"The program of this object is not available."}; }
};

}  // namespace rowvane
