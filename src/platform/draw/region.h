#pragma once

#include <memory>
#include <vector>

#include "platform/draw/geometry.h"

typedef struct _cairo_region cairo_region_t;

namespace rowvane {

// A set of whole pixels, stored as rectangles that don't overlap. It describes which area must be painted, or
// where drawing is allowed.
class Region {
 public:
    Region() = default;
    explicit Region(const Rect& rectangle);
    Region(const Region& other);
    Region(Region&&) = default;
    Region& operator=(const Region& other);
    Region& operator=(Region&&) = default;

    bool isEmpty() const;
    Rect bounds() const;
    bool contains(Point point) const;
    bool meets(const Rect& rectangle) const;
    std::vector<Rect> rectangles() const;  // from top to bottom, then from left to right

    void add(const Rect& rectangle) { add(Region(rectangle)); }
    void add(const Region& other);
    void remove(const Rect& rectangle) { remove(Region(rectangle)); }
    void remove(const Region& other);
    void keepWithin(const Rect& rectangle) { keepWithin(Region(rectangle)); }
    void keepWithin(const Region& other);
    void moveBy(int dx, int dy);

    bool operator==(const Region& other) const;

 private:
    struct Free {
        void operator()(cairo_region_t* region) const;
    };
    std::unique_ptr<cairo_region_t, Free> region_;  // null if the region is empty
};

}  // namespace rowvane
