#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "objects/paint_context.h"
#include "platform/geometry.h"

namespace rowvane {

class RVBand;
class RVGob;
class RVInstance;

// An object where it stands on one row, in pixels from the upper left corner of its band.
struct PlacedObject {
    RVGob* gob = nullptr;
    Rect rect;
};

// Places the objects of a band for a row: hidden ones are left out, autosized ones take the height of their
// content, and those that slide move up or to the left by what the objects before them don't need. Layout,
// painting and hit tests place objects through this.
class RVSlidingObject {
 public:
    RVSlidingObject(RVInstance& instance, RVPaintContext& context) : instance_(instance), context_(context) {}

    // In drawing order. Makes the row the evaluation row. Good until the same band is placed again.
    const std::vector<PlacedObject>& place(const RVBand&, std::int32_t row);
    // The height that an autosizing band needs on a row. Below its lowest object it keeps the space that it
    // was given there.
    std::int32_t bandHeight(const RVBand&, std::int32_t row);

 private:
    struct Placed {
        std::vector<PlacedObject> objects;
        std::vector<Rect> designed;  // before anything slides or grows
        bool isSame = false;         // on every row
        bool isPlaced = false;
    };
    Placed& placedFor(const RVBand&);
    void slide(Placed&, std::int32_t row);
    int slideUpY(const Placed&, std::size_t object, std::int32_t row) const;
    int slideLeftX(const Placed&, std::size_t object, std::int32_t row) const;

    RVInstance& instance_;
    RVPaintContext& context_;
    std::unordered_map<const RVBand*, Placed> bands_;
};

}  // namespace rowvane
