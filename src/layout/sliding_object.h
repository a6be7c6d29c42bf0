#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "layout/layout.h"
#include "objects/paint_context.h"
#include "platform/draw/geometry.h"

namespace rowvane {

class RVBand;
class RVGob;
class RVInstance;

// An object where it stands, in pixels from the upper left corner of its band.
struct PlacedObject {
    RVGob* gob = nullptr;
    Rect rect;
    // The row that it shows. Where several rows share a band, as on a sheet of labels, it may be a later one
    // than that of the band.
    std::int32_t row = 0;
};

// Places the objects of a band for a row: hidden ones are left out, autosized ones take the height of their
// content, and those that slide move up or to the left by what the objects before them don't need. Layout,
// painting and hit tests place objects through this.
class RVSlidingObject {
 public:
    RVSlidingObject(RVInstance& instance, RVPaintContext& context) : instance_(instance), context_(context) {}

    // In drawing order. Changes the evaluation row: whoever goes on evaluates an object for the row that it
    // shows. Good until the same band is placed again.
    const std::vector<PlacedObject>& place(const RVBand& band, std::int32_t row) {
        return place(band, LayoutLine{.firstRow = row});
    }
    // The same for a band that several rows share.
    const std::vector<PlacedObject>& place(const RVBand&, const LayoutLine&);
    // The height that an autosizing band needs. Below its lowest object it keeps the space that it
    // was given there.
    std::int32_t bandHeight(const RVBand&, const LayoutLine&);

    // Where the next band begins on a page of this height: nested reports are cut there. Whoever doesn't lay
    // out finds them as they were laid out.
    struct PagePlace {
        std::int32_t height = 0;  // 0: there are no pages
        std::int64_t y = 0;
    };
    void beginAt(PagePlace place) { page_ = place; }

 private:
    struct Placed {
        std::vector<PlacedObject> objects;
        std::vector<Rect> designed;  // before anything slides or grows
        bool isSame = false;         // on every row
        bool isPlaced = false;
    };
    Placed& placedFor(const RVBand&);
    void placeRows(Placed&, const RVBand&, const LayoutLine&);
    void placeLabels(const RVBand&, const LayoutLine&);
    void slide(Placed&);
    int reportHeight(const Placed&, std::size_t object) const;
    int slideUpY(const Placed&, std::size_t object) const;
    int slideLeftX(const Placed&, std::size_t object) const;

    RVInstance& instance_;
    RVPaintContext& context_;
    std::unordered_map<const RVBand*, Placed> bands_;
    std::optional<PagePlace> page_;
    std::vector<PlacedObject> sheet_;  // the labels of a line, the fields of a text
};

}  // namespace rowvane
