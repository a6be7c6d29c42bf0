/*
 * Keeps a set of pixels in a cairo region that each object owns alone. A null pointer stands for
 * the empty set, so the methods deal with null themselves before they call cairo. Emptiness has a
 * second form, an allocated region without rectangles, which remove and keepWithin can leave
 * behind. Rectangles change here between four edges and cairo's position and size.
 */
#include "platform/draw/region.h"

#include <cairo.h>

namespace rowvane {

void Region::Free::operator()(cairo_region_t* region) const {
    cairo_region_destroy(region);
}

Region::Region(const Rect& rectangle) {
    if (rectangle.isEmpty()) return;
    cairo_rectangle_int_t area{rectangle.left, rectangle.top, rectangle.width(), rectangle.height()};
    region_.reset(cairo_region_create_rectangle(&area));
}

Region::Region(const Region& other)
    : region_(other.region_ ? cairo_region_copy(other.region_.get()) : nullptr) {}

Region& Region::operator=(const Region& other) {
    // The temporary copy makes this a move assignment, which frees the old cairo region. Assigning
    // other directly would call this operator again without end.
    if (this != &other) *this = Region(other);
    return *this;
}

bool Region::isEmpty() const {
    return !region_ || cairo_region_is_empty(region_.get());
}

Rect Region::bounds() const {
    if (isEmpty()) return {};
    cairo_rectangle_int_t area;
    cairo_region_get_extents(region_.get(), &area);
    // The right and bottom edges lie just past the last pixel: x 2 and width 3 give right 5, with
    // column 4 the last inside.
    return {area.x, area.y, area.x + area.width, area.y + area.height};
}

bool Region::contains(Point point) const {
    return region_ && cairo_region_contains_point(region_.get(), point.x, point.y);
}

bool Region::meets(const Rect& rectangle) const {
    if (!region_ || rectangle.isEmpty()) return false;
    cairo_rectangle_int_t area{rectangle.left, rectangle.top, rectangle.width(), rectangle.height()};
    return cairo_region_contains_rectangle(region_.get(), &area) != CAIRO_REGION_OVERLAP_OUT;
}

std::vector<Rect> Region::rectangles() const {
    std::vector<Rect> all;
    int count = region_ ? cairo_region_num_rectangles(region_.get()) : 0;
    for (int i = 0; i < count; ++i) {
        cairo_rectangle_int_t area;
        cairo_region_get_rectangle(region_.get(), i, &area);
        all.push_back({area.x, area.y, area.x + area.width, area.y + area.height});
    }
    return all;
}

void Region::add(const Region& other) {
    if (!region_) {
        *this = other;
    } else if (other.region_) {
        cairo_region_union(region_.get(), other.region_.get());
    }
}

void Region::remove(const Region& other) {
    if (region_ && other.region_) cairo_region_subtract(region_.get(), other.region_.get());
}

void Region::keepWithin(const Region& other) {
    // Must come first: with a null other, region_ becomes null too, and the next line doesn't
    // dereference either.
    if (!other.region_) region_.reset();
    if (region_) cairo_region_intersect(region_.get(), other.region_.get());
}

void Region::moveBy(int dx, int dy) {
    if (region_) cairo_region_translate(region_.get(), dx, dy);
}

bool Region::operator==(const Region& other) const {
    // Null and an allocated empty region compare as equal. Below this line both pointers are
    // non-null.
    if (isEmpty() || other.isEmpty()) return isEmpty() == other.isEmpty();
    return cairo_region_equal(region_.get(), other.region_.get());
}

}  // namespace rowvane
