#include "platform/draw/raster_canvas.h"

#include <cairo.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <numbers>
#include <utility>

#include "platform/draw/glyph_mask.h"
#include "platform/draw/image_sampler.h"
#include "platform/draw/line_mask.h"

namespace rowvane {

namespace {

// A rectangle with rounded corners, calculated row by row.
struct RoundBox {
    Rect box;
    double radiusX;
    double radiusY;

    struct Row {
        int left;
        int right;
        bool isEmpty() const { return right <= left; }
    };
    Row row(int y) const {
        if (box.isEmpty() || y < box.top || y >= box.bottom) return {0, 0};
        const double inCorner = std::max(box.top + radiusY - (y + 0.5), (y + 0.5) - (box.bottom - radiusY));
        if (inCorner <= 0 || radiusX <= 0) return {box.left, box.right};
        const double share = std::min(1.0, inCorner / radiusY);
        const double inset = radiusX * (1 - std::sqrt(1 - share * share));
        const int pixels = static_cast<int>(std::ceil(inset - 0.5));
        return {box.left + pixels, box.right - pixels};
    }
    // Returns the part of a row that is inside an outline of this width.
    Row inside(int y, int width) const {
        if (width > 1) {
            return RoundBox{{box.left + width, box.top + width, box.right - width, box.bottom - width},
                            std::max(0.0, radiusX - width),
                            std::max(0.0, radiusY - width)}
                .row(y);
        }
        // The inner pixels are those whose four neighbors are in the box. So the outline has no gaps, and is
        // never thicker than one pixel.
        const Row here = row(y), above = row(y - 1), below = row(y + 1);
        if (above.isEmpty() || below.isEmpty()) return {0, 0};
        return {std::max({here.left + 1, above.left, below.left}),
                std::min({here.right - 1, above.right, below.right})};
    }
};

// Returns true if a line of the hatch covers this position. Hatches repeat after eight units.
bool isOnHatch(Brush::Hatch hatch, double x, double y) {
    constexpr double size = 8, middle = 4.5;
    const auto isOn = [](double distance, double halfWidth) {
        return std::abs(distance - size * std::round(distance / size)) < halfWidth;
    };
    const auto straight = [&](double place) { return isOn(place - middle, 0.5001); };
    const auto slanted = [&](double distance) { return isOn(distance, std::numbers::sqrt2 / 2); };
    switch (hatch) {
        case Brush::Hatch::Horizontal:
            return straight(y);
        case Brush::Hatch::Vertical:
            return straight(x);
        case Brush::Hatch::Falling:
            return slanted(x - y);
        case Brush::Hatch::Rising:
            return slanted(x + y);
        case Brush::Hatch::Cross:
            return straight(x) || straight(y);
        case Brush::Hatch::DiagonalCross:
            break;
    }
    return slanted(x - y) || slanted(x + y);
}

int modulo(int value, int divisor) {
    return ((value % divisor) + divisor) % divisor;
}

}  // namespace

// --- What is filled in

class RasterCanvas::Ink {
 public:
    explicit Ink(Color color) : pixel_(pixelOf(color)) {}
    Ink(const Brush& brush, double scale) : style_(brush.style), pixel_(pixelOf(brush.color)), scale_(scale) {
        if (style_ == Brush::Style::Hatch) {
            hatch_ = brush.hatch;
            if (brush.gaps) gaps_ = pixelOf(*brush.gaps);
        }
        if (style_ == Brush::Style::Pattern) {
            pattern_ = brush.pattern.get();
            if (!pattern_ || pattern_->width <= 0 || pattern_->height <= 0) style_ = Brush::Style::None;
        }
    }

    bool isNone() const { return style_ == Brush::Style::None; }

    void fill(std::uint32_t* pixels, int count, int x, int y) const {
        switch (style_) {
            case Brush::Style::Solid:
                std::fill_n(pixels, count, pixel_);
                break;
            case Brush::Style::Hatch:
                for (int i = 0; i < count; ++i) {
                    const bool line = isOnHatch(hatch_, (x + i + 0.5) / scale_, (y + 0.5) / scale_);
                    if (line || gaps_) pixels[i] = line ? pixel_ : gaps_;
                }
                break;
            case Brush::Style::Pattern:
                for (int i = 0; i < count; ++i) {
                    pixels[i] = blend(pixels[i], pattern_->at(modulo(unscaled(x + i), pattern_->width),
                                                              modulo(unscaled(y), pattern_->height)));
                }
                break;
            case Brush::Style::None:
                break;
        }
    }

 private:
    int unscaled(int coordinate) const {
        return scale_ == 1 ? coordinate : static_cast<int>(coordinate / scale_);
    }

    Brush::Style style_ = Brush::Style::Solid;
    std::uint32_t pixel_;
    double scale_ = 1;
    std::uint32_t gaps_ = 0;  // an opaque pixel, or 0 for transparent gaps
    Brush::Hatch hatch_ = Brush::Hatch::Horizontal;
    const Image* pattern_ = nullptr;
};

// The dashes of a line. They continue at corners.
class RasterCanvas::Dashes {
 public:
    Dashes(const Pen& pen, double scale)
        : lengths_(pen.width <= 1 ? dashesOf(pen.style) : std::span<const int>{}), scale_(scale) {
        for (int length : lengths_) period_ += length;
        if (pen.gaps) gaps_.emplace(*pen.gaps);
    }

    // Returns the ink for the pixel with this distance from the start, or null for a gap.
    const Ink* inkAt(std::int64_t step, const Ink& ink) const {
        if (!period_) return &ink;
        int rest = static_cast<int>(static_cast<std::int64_t>(double(begun_ + step) / scale_) % period_);
        for (std::size_t i = 0; i < lengths_.size(); ++i) {
            if (rest < lengths_[i]) return i % 2 == 0 ? &ink : gaps_ ? &*gaps_ : nullptr;
            rest -= lengths_[i];
        }
        return &ink;
    }
    void advance(std::int64_t steps) { begun_ += steps; }
    bool any() const { return period_ != 0; }

 private:
    std::span<const int> lengths_;
    double scale_;
    int period_ = 0;
    std::int64_t begun_ = 0;
    std::optional<Ink> gaps_;
};

// --- The image, its origin and clip

RasterCanvas::RasterCanvas(Size size, Color background, const DeviceFacts& device, double scale)
    : device_(device),
      scale_(scale),
      patternScale_(device.isPrinter() ? device.dotsPerInchX * scale / screenResolution : 1) {
    image_.width = std::max(0, size.width);
    image_.height = std::max(0, size.height);
    clear(background);
}

void RasterCanvas::clear(Color background) {
    image_.pixels.assign(static_cast<std::size_t>(image_.width) * image_.height, pixelOf(background));
    saved_.clear();
    state_ = {};
    setClip(Region(image_.bounds()));
}

PictureDetail RasterCanvas::pictureDetail() const {
    // At a fractional scale, the same picture can be a pixel larger at another position. Scaling a reduced
    // picture to this size is only smooth if it has more pixels than necessary.
    const bool isWhole = scale_ == std::floor(scale_);
    return {.scale = isWhole ? scale_ : 2 * scale_, .isOnPaper = device_.isPrinter()};
}

void RasterCanvas::save() {
    saved_.push_back(state_);
}

void RasterCanvas::restore() {
    if (saved_.empty()) return;
    state_ = std::move(saved_.back());
    saved_.pop_back();
}

void RasterCanvas::moveOrigin(int dx, int dy) {
    state_.origin = {nearby(std::int64_t{state_.origin.x} + dx), nearby(std::int64_t{state_.origin.y} + dy)};
}

void RasterCanvas::clip(const Region& region) {
    Region placed = region;
    if (scale_ == 1) {
        placed.moveBy(state_.origin.x, state_.origin.y);
    } else {
        placed = {};
        // A thin line at the right or bottom edge of the region must stay visible, even if rounding moves it
        // outside.
        for (const Rect& part : region.rectangles()) {
            const Rect area = place(part);
            const Point last = place(Point{part.right - 1, part.bottom - 1});
            placed.add(
                {area.left, area.top, std::max(area.right, last.x + 1), std::max(area.bottom, last.y + 1)});
        }
    }
    placed.keepWithin(state_.clip);
    setClip(std::move(placed));
}

void RasterCanvas::setClip(Region clip) {
    state_.clipRectangles = clip.rectangles();
    state_.clipBounds = clip.bounds();
    state_.clip = std::move(clip);
}

int RasterCanvas::scaled(std::int64_t length) const {
    return nearby(scale_ == 1 ? length : std::llround(double(length) * scale_));
}

Point RasterCanvas::place(Point point) const {
    return {scaled(std::int64_t{point.x} + state_.origin.x), scaled(std::int64_t{point.y} + state_.origin.y)};
}

Rect RasterCanvas::place(const Rect& rectangle) const {
    const Point corner = place(Point{rectangle.left, rectangle.top});
    const Point end = place(Point{rectangle.right, rectangle.bottom});
    if (scale_ == 1 || rectangle.isEmpty()) return {corner.x, corner.y, end.x, end.y};
    // Make thin lines equally wide, regardless of rounding.
    const auto endOf = [this](int begin, int end, int length) {
        constexpr double thick = 3;
        const double pixels = length * scale_;
        return std::max(begin + 1, pixels < thick ? begin + static_cast<int>(std::ceil(pixels)) : end);
    };
    return {corner.x, corner.y, endOf(corner.x, end.x, rectangle.width()),
            endOf(corner.y, end.y, rectangle.height())};
}

template <typename Change>
void RasterCanvas::eachSpan(int y, int left, int right, Change change) {
    for (const Rect& allowed : state_.clipRectangles) {
        if (y < allowed.top) break;
        if (y >= allowed.bottom) continue;
        const int from = std::max(left, allowed.left);
        const int to = std::min(right, allowed.right);
        if (from < to) change(&image_.at(from, y), to - from, from);
    }
}

template <typename Change>
void RasterCanvas::eachSpan(const Rect& rectangle, Change change) {
    const Rect visible = intersect(rectangle, state_.clipBounds);
    for (int y = visible.top; y < visible.bottom; ++y) {
        eachSpan(y, visible.left, visible.right,
                 [&](std::uint32_t* pixels, int count, int x) { change(pixels, count, x, y); });
    }
}

void RasterCanvas::fillSpan(int y, int left, int right, const Ink& ink) {
    eachSpan(y, left, right, [&](std::uint32_t* pixels, int count, int x) { ink.fill(pixels, count, x, y); });
}

// --- Areas

void RasterCanvas::fillRect(const Rect& rectangle, const Brush& brush) {
    const Ink ink(brush, patternScale_);
    if (ink.isNone()) return;
    eachSpan(place(rectangle),
             [&](std::uint32_t* pixels, int count, int x, int y) { ink.fill(pixels, count, x, y); });
}

void RasterCanvas::invertRect(const Rect& rectangle) {
    eachSpan(place(rectangle), [](std::uint32_t* pixels, int count, int, int) {
        for (int i = 0; i < count; ++i) pixels[i] ^= 0xFFFFFF;
    });
}

void RasterCanvas::drawFocusRect(const Rect& rectangle) {
    const Rect frame = place(rectangle);
    if (frame.isEmpty()) return;
    // Invert every second pixel, based on the coordinates of the image, so that a frame can be painted in
    // parts.
    const auto dots = [&](const Rect& edge) {
        eachSpan(edge, [](std::uint32_t* pixels, int count, int x, int y) {
            for (int i = (x + y) & 1; i < count; i += 2) pixels[i] ^= 0xFFFFFF;
        });
    };
    dots({frame.left, frame.top, frame.right, frame.top + 1});
    if (frame.height() > 1) dots({frame.left, frame.bottom - 1, frame.right, frame.bottom});
    dots({frame.left, frame.top + 1, frame.left + 1, frame.bottom - 1});
    if (frame.width() > 1) dots({frame.right - 1, frame.top + 1, frame.right, frame.bottom - 1});
}

// --- Shapes

void RasterCanvas::roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) {
    if (box.isEmpty()) return;
    int width = 0;
    const bool dashed = Dashes(pen, patternScale_).any();
    Rect grown = nearby(box);
    if (pen.style == Pen::Style::None) {
        --grown.right;
        --grown.bottom;
    } else {
        width = lineWidth(pen);
        if (pen.width > 1 && pen.style != Pen::Style::InsideFrame) {
            // The outer half of the line is outside the box.
            const int whole = std::min(pen.width, farAway), before = whole / 2, after = (whole - 1) / 2;
            grown = {grown.left - before, grown.top - before, grown.right + after, grown.bottom + after};
        }
    }
    const Rect outer = place(grown);
    const double extra = std::max(0, outer.width() - place(box).width());
    const auto radius = [&](int size, int limit) {
        return size ? std::min(std::abs(double(size)) * scale_ + extra, double(limit)) / 2 : 0;
    };
    const RoundBox shape{outer, radius(corner.width, outer.width()), radius(corner.height, outer.height())};
    const Ink inside(brush, patternScale_);
    const Ink line(pen.color);
    const Rect visible = intersect(outer, state_.clipBounds);
    for (int y = visible.top; y < visible.bottom; ++y) {
        const RoundBox::Row row = shape.row(y);
        RoundBox::Row inner = width ? shape.inside(y, width) : row;
        if (inner.isEmpty()) inner = {row.right, row.right};
        if (!inside.isNone()) fillSpan(y, inner.left, inner.right, inside);
        if (!width || dashed) continue;
        fillSpan(y, row.left, inner.left, line);
        fillSpan(y, inner.right, row.right, line);
    }
    if (dashed) Canvas::roundRectangle(box, corner, pen, noBrush);
}

void RasterCanvas::polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) {
    const Ink inside(brush, patternScale_);
    if (!inside.isNone() && points.size() > 2) {
        std::vector<Vertex> corners;
        corners.reserve(points.size());
        for (Point point : points) {
            const Point placed = place(point);
            corners.push_back({double(placed.x), double(placed.y)});
        }
        fillPolygon(corners, inside);
    }
    stroke(points, pen, true);
}

// The corners are at the centers of pixels. Pixels on the left and top edges belong to the area, pixels on
// the right and bottom edges don't. So adjacent areas have no gap and don't overlap.
void RasterCanvas::fillPolygon(std::span<const Vertex> corners, const Ink& ink) {
    double top = corners[0].y, bottom = corners[0].y;
    for (const Vertex& corner : corners) {
        top = std::min(top, corner.y);
        bottom = std::max(bottom, corner.y);
    }
    const int last = std::min(state_.clipBounds.bottom, static_cast<int>(std::ceil(bottom)));
    std::vector<double> crossings;
    for (int y = std::max(state_.clipBounds.top, static_cast<int>(std::ceil(top))); y < last; ++y) {
        crossings.clear();
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const Vertex& a = corners[i];
            const Vertex& b = corners[i + 1 < corners.size() ? i + 1 : 0];
            if ((a.y <= y) == (b.y <= y)) continue;
            crossings.push_back(a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y));
        }
        std::sort(crossings.begin(), crossings.end());
        for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
            fillSpan(y, static_cast<int>(std::ceil(crossings[i])),
                     static_cast<int>(std::ceil(crossings[i + 1])), ink);
        }
    }
}

// --- Lines

void RasterCanvas::polyline(std::span<const Point> points, const Pen& pen) {
    stroke(points, pen, false);
}

void RasterCanvas::stroke(std::span<const Point> points, const Pen& pen, bool closed) {
    if (pen.style == Pen::Style::None || points.size() < 2) return;
    const int width = lineWidth(pen);
    const Ink ink(pen.color);
    Dashes dashes(pen, patternScale_);
    const std::size_t lines = closed ? points.size() : points.size() - 1;
    for (std::size_t i = 0; i < lines; ++i) {
        const Point from = place(points[i]);
        const Point to = place(points[i + 1 < points.size() ? i + 1 : 0]);
        if (width == 1) {
            thinLine(from, to, ink, dashes);
        } else {
            wideLine(from, to, width, ink);
            if (i > 0 || closed) joint(from, width, ink);
        }
    }
}

void RasterCanvas::thinLine(Point from, Point to, const Ink& ink, Dashes& dashes) {
    const std::int64_t dx = to.x - from.x, dy = to.y - from.y;
    const bool flat = std::abs(dx) >= std::abs(dy);
    const std::int64_t length = std::max(std::abs(dx), std::abs(dy));
    if (!length) return;
    if (dy == 0 && !dashes.any()) {
        const int left = dx > 0 ? from.x : to.x + 1;
        return fillSpan(from.y, left, left + static_cast<int>(length), ink);
    }
    // Only calculate the visible pixels.
    const int start = flat ? from.x : from.y;
    const int low = flat ? state_.clipBounds.left : state_.clipBounds.top;
    const int high = flat ? state_.clipBounds.right : state_.clipBounds.bottom;
    const bool forward = (flat ? dx : dy) > 0;
    const std::int64_t first = std::max<std::int64_t>(0, forward ? low - start : start - high + 1);
    const std::int64_t end = std::min<std::int64_t>(length, forward ? high - start : start - low + 1);
    const std::int64_t slope = flat ? dy : dx;
    for (std::int64_t step = first; step < end; ++step) {
        const Ink* pixel = dashes.inkAt(step, ink);
        if (!pixel) continue;
        const std::int64_t twice = 2 * step * slope + length;
        const std::int64_t aside =
            twice >= 0 ? twice / (2 * length) : -((-twice + 2 * length - 1) / (2 * length));
        const std::int64_t along = forward ? step : -step;
        const int x = static_cast<int>(from.x + (flat ? along : aside));
        const int y = static_cast<int>(from.y + (flat ? aside : along));
        fillSpan(y, x, x + 1, *pixel);
    }
    dashes.advance(length);
}

void RasterCanvas::wideLine(Point from, Point to, int width, const Ink& ink) {
    const int before = width / 2;
    const auto fill = [&](const Rect& rectangle) {
        eachSpan(rectangle,
                 [&](std::uint32_t* pixels, int count, int x, int y) { ink.fill(pixels, count, x, y); });
    };
    if (from == to) return;
    if (from.y == to.y) {
        const int left = from.x < to.x ? from.x : to.x + 1;
        return fill({left, from.y - before, left + std::abs(to.x - from.x), from.y - before + width});
    }
    if (from.x == to.x) {
        const int top = from.y < to.y ? from.y : to.y + 1;
        return fill({from.x - before, top, from.x - before + width, top + std::abs(to.y - from.y)});
    }
    const double dx = to.x - from.x, dy = to.y - from.y;
    const double half = width / 2.0 / std::hypot(dx, dy);
    const double x = -dy * half, y = dx * half;
    const std::array<Vertex, 4> corners{
        {{from.x + x, from.y + y}, {to.x + x, to.y + y}, {to.x - x, to.y - y}, {from.x - x, from.y - y}}};
    fillPolygon(corners, ink);
}

void RasterCanvas::joint(Point center, int width, const Ink& ink) {
    const int left = center.x - width / 2, top = center.y - width / 2;
    const RoundBox dot{{left, top, left + width, top + width}, width / 2.0, width / 2.0};
    for (int y = std::max(top, state_.clipBounds.top); y < std::min(top + width, state_.clipBounds.bottom);
         ++y) {
        const RoundBox::Row row = dot.row(y);
        fillSpan(y, row.left, row.right, ink);
    }
}

// --- Paths

namespace {

struct FreeCairo {
    void operator()(cairo_t* cairo) const { cairo_destroy(cairo); }
    void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
    void operator()(cairo_pattern_t* pattern) const { cairo_pattern_destroy(pattern); }
};
template <typename T>
using Cairo = std::unique_ptr<T, FreeCairo>;

void setColor(cairo_t* cairo, Color color) {
    cairo_set_source_rgb(cairo, (color & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0,
                         (color >> 16 & 0xFF) / 255.0);
}

void setPath(cairo_t* cairo, const Path& path) {
    cairo_new_path(cairo);
    const PathPoint* point = path.points().data();
    for (Path::Step step : path.steps()) {
        switch (step) {
            case Path::Step::Move:
                cairo_move_to(cairo, point->x, point->y);
                ++point;
                break;
            case Path::Step::Line:
                cairo_line_to(cairo, point->x, point->y);
                ++point;
                break;
            case Path::Step::Curve:
                cairo_curve_to(cairo, point[0].x, point[0].y, point[1].x, point[1].y, point[2].x, point[2].y);
                point += 3;
                break;
            case Path::Step::Close:
                cairo_close_path(cairo);
                break;
        }
    }
}

}  // namespace

// Draws a solid line that is a few pixels wide.
void RasterCanvas::drawLine(const Path& path, const Stroke& line) {
    const auto placed = [&](PathPoint point) {
        return PathPoint{(point.x + state_.origin.x) * scale_, (point.y + state_.origin.y) * scale_};
    };
    PathPoint least = placed(path.points().front()), most = least;
    for (PathPoint point : path.points()) {
        point = placed(point);
        least = {std::min(least.x, point.x), std::min(least.y, point.y)};
        most = {std::max(most.x, point.x), std::max(most.y, point.y)};
    }
    constexpr double edge = LineMask::widest;
    const auto pixel = [](double at) { return static_cast<int>(std::clamp<double>(at, -farAway, farAway)); };
    const Rect covered{pixel(least.x - edge), pixel(least.y - edge), pixel(most.x + edge),
                       pixel(most.y + edge)};
    const Rect visible = intersect(state_.clipBounds, covered);
    if (visible.isEmpty()) return;
    LineMask mask(visible, line.width * scale_);
    for (const std::vector<PathPoint>& part : path.flattened()) {
        for (std::size_t i = 1; i < part.size(); ++i) mask.add(placed(part[i - 1]), placed(part[i]));
        if (part.size() == 1) mask.add(placed(part[0]), placed(part[0]));
    }
    const std::uint32_t color = pixelOf(line.color) & 0xFFFFFF;
    for (int y = visible.top; y < visible.bottom; ++y) {
        const LineMask::Row row = mask.row(y);
        eachSpan(y, row.left, row.left + static_cast<int>(row.cover.size()),
                 [&](std::uint32_t* pixels, int count, int x) {
                     const std::uint8_t* cover = &row.cover[static_cast<std::size_t>(x - row.left)];
                     for (int i = 0; i < count; ++i)
                         if (cover[i]) pixels[i] = blend(pixels[i], std::uint32_t{cover[i]} << 24 | color);
                 });
    }
}

void RasterCanvas::drawPath(const Path& path, const Stroke& outline, const Brush& inside) {
    if (state_.clipBounds.isEmpty() || path.points().empty()) return;
    const bool isDrawn = outline.width > 0 && outline.style != Pen::Style::None;
    const bool isThinLine =
        isDrawn && dashesOf(outline.style).empty() && outline.width * scale_ <= LineMask::widest;
    if (inside.style != Brush::Style::None || !isThinLine)
        drawShape(path, isThinLine ? Stroke() : outline, inside);
    if (isThinLine) drawLine(path, outline);
}

// Fills a path, and draws its outline if it has one.
void RasterCanvas::drawShape(const Path& path, const Stroke& outline, const Brush& inside) {
    const Cairo<cairo_surface_t> surface(cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(image_.pixels.data()), CAIRO_FORMAT_RGB24, image_.width,
        image_.height, image_.width * 4));
    const Cairo<cairo_t> cairo(cairo_create(surface.get()));
    if (state_.clipRectangles.size() > 1 || state_.clipBounds != image_.bounds()) {
        for (const Rect& part : state_.clipRectangles)
            cairo_rectangle(cairo.get(), part.left, part.top, part.width(), part.height());
        cairo_clip(cairo.get());
    }
    cairo_scale(cairo.get(), scale_, scale_);
    cairo_translate(cairo.get(), state_.origin.x, state_.origin.y);
    setPath(cairo.get(), path);
    if (const Ink ink(inside, patternScale_); !ink.isNone()) {
        Image pattern;
        Cairo<cairo_surface_t> area;
        setColor(cairo.get(), inside.color);
        if (inside.style != Brush::Style::Solid) {
            // Draw the pattern relative to the image, not to the path, so that the hatches of adjacent shapes
            // match.
            double left = 0, top = 0, right = 0, bottom = 0;
            cairo_path_extents(cairo.get(), &left, &top, &right, &bottom);
            const auto pixel = [](double at) { return nearby(std::llround(at)); };
            const Rect covered =
                intersect(state_.clipBounds, {pixel((left + state_.origin.x) * scale_) - 1,
                                              pixel((top + state_.origin.y) * scale_) - 1,
                                              pixel((right + state_.origin.x) * scale_) + 2,
                                              pixel((bottom + state_.origin.y) * scale_) + 2});
            if (covered.isEmpty()) return;
            pattern = {covered.width(), covered.height(), {}};
            pattern.pixels.resize(static_cast<std::size_t>(pattern.width) * pattern.height);
            for (int y = 0; y < pattern.height; ++y)
                ink.fill(&pattern.at(0, y), pattern.width, covered.left, covered.top + y);
            area.reset(cairo_image_surface_create_for_data(
                reinterpret_cast<unsigned char*>(pattern.pixels.data()), CAIRO_FORMAT_ARGB32, pattern.width,
                pattern.height, pattern.width * 4));
            cairo_matrix_t drawing;
            cairo_get_matrix(cairo.get(), &drawing);
            cairo_identity_matrix(cairo.get());
            cairo_set_source_surface(cairo.get(), area.get(), covered.left, covered.top);
            cairo_set_matrix(cairo.get(), &drawing);
        }
        cairo_set_fill_rule(cairo.get(), CAIRO_FILL_RULE_EVEN_ODD);
        cairo_fill_preserve(cairo.get());
        setColor(cairo.get(), 0);  // releases the pattern
    }
    if (outline.width <= 0 || outline.style == Pen::Style::None) return;
    setColor(cairo.get(), outline.color);
    cairo_set_line_width(cairo.get(), outline.width);
    cairo_set_line_join(cairo.get(), CAIRO_LINE_JOIN_ROUND);
    const std::span<const int> dashes = dashesOf(outline.style);
    if (dashes.empty()) {
        cairo_set_line_cap(cairo.get(), CAIRO_LINE_CAP_ROUND);
    } else {
        const double pixel = patternScale_ / scale_;
        std::vector<double> lengths;
        for (int length : dashes) lengths.push_back(length * pixel);
        cairo_set_dash(cairo.get(), lengths.data(), static_cast<int>(lengths.size()), 0);
    }
    cairo_stroke(cairo.get());
}

// --- Pictures and texts

void RasterCanvas::drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) {
    if (&image == &image_) return drawImage(Image(image), source, target, mode);
    const Rect placed = place(target);
    const ImageSampler sampler(image, source, {placed.width(), placed.height()});
    if (sampler.isEmpty()) return;
    eachSpan(placed, [&](std::uint32_t* pixels, int count, int x, int y) {
        for (int i = 0; i < count; ++i) {
            const std::uint32_t pixel = sampler.at(x + i - placed.left, y - placed.top);
            if (mode == ImageMode::Copy) {
                pixels[i] = blend(pixels[i], pixel);
            } else if (pixel >> 24) {
                pixels[i] = mode == ImageMode::And ? pixels[i] & (pixel | 0xFF000000) : pixels[i] | pixel;
            }
        }
    });
}

void RasterCanvas::drawMask(const GlyphMask& mask, Point origin, std::uint32_t pixel) {
    const Rect area = mask.area.movedBy(origin.x, origin.y);
    eachSpan(area, [&](std::uint32_t* pixels, int count, int x, int y) {
        const std::uint8_t* cover = mask.row(y - origin.y) + x - area.left;
        for (int i = 0; i < count; ++i) {
            if (cover[i]) pixels[i] = blend(pixels[i], std::uint32_t{cover[i]} << 24 | (pixel & 0xFFFFFF));
        }
    });
}

void RasterCanvas::drawGlyphs(Point origin, const GlyphRun& run, Color color) {
    if (!run.font || state_.clipRectangles.empty()) return;
    const std::uint32_t pixel = pixelOf(color);
    if (run.font->description().escapement) return drawMask(turnedMask(run, scale_), place(origin), pixel);
    for (const Glyph& glyph : run.glyphs) {
        const std::int64_t x = std::int64_t{origin.x} + glyph.x, y = std::int64_t{origin.y} + glyph.y;
        Point corner = place(Point{nearby(x), nearby(y)});
        int quarter = 0;
        if (scale_ != 1) {
            const double exact = double(x + state_.origin.x) * scale_ * pixelQuarters;
            const std::int64_t quarters = std::llround(exact);
            corner.x = nearby(quarters >> 2);
            quarter = static_cast<int>(quarters & 3);
        }
        drawMask(glyphMask(*run.font, glyph.index, scale_, quarter), corner, pixel);
    }
}

}  // namespace rowvane
