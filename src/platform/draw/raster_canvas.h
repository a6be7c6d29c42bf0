#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/draw/canvas.h"

namespace rowvane {

struct GlyphMask;

// Draws into an image in memory, for windows, previews and picture files. All pixels are opaque. Only text
// and paths have soft edges; other shapes change exactly the pixels that Canvas specifies. With a scale, the
// image is larger or smaller than the drawing, but each line is at least one pixel wide.
class RasterCanvas : public Canvas {
 public:
    explicit RasterCanvas(Size size, Color background = 0xFFFFFF, const DeviceFacts& device = {},
                          double scale = 1);

    const Image& image() const { return image_; }
    double scale() const { return scale_; }
    // Resets the canvas to its initial state.
    void clear(Color background = 0xFFFFFF);

    const DeviceFacts& device() const override { return device_; }
    PictureDetail pictureDetail() const override;
    void save() override;
    void restore() override;
    void moveOrigin(int dx, int dy) override;
    using Canvas::clip;
    void clip(const Region& region) override;
    void fillRect(const Rect& rectangle, const Brush& brush) override;
    void polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) override;
    void polyline(std::span<const Point> points, const Pen& pen) override;
    void drawPath(const Path& path, const Stroke& outline, const Brush& inside) override;
    void roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) override;
    void invertRect(const Rect& rectangle) override;
    void drawFocusRect(const Rect& rectangle) override;
    using Canvas::drawImage;
    void drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) override;
    void drawGlyphs(Point origin, const GlyphRun& run, Color color) override;

 private:
    struct State {
        Point origin;
        Region clip;
        std::vector<Rect> clipRectangles;
        Rect clipBounds;
    };
    struct Vertex {
        double x;
        double y;
    };
    class Ink;
    class Dashes;

    int scaled(std::int64_t length) const;
    int lineWidth(const Pen& pen) const { return std::max(1, scaled(std::max(1, pen.width))); }
    Point place(Point point) const;
    Rect place(const Rect& rectangle) const;
    void setClip(Region clip);

    // The following functions use the coordinates of the image. `change` receives the first pixel, the number
    // of pixels, and the x coordinate (and y for a rectangle).
    template <typename Change>
    void eachSpan(int y, int left, int right, Change change);
    template <typename Change>
    void eachSpan(const Rect& rectangle, Change change);
    void fillSpan(int y, int left, int right, const Ink& ink);
    void fillPolygon(std::span<const Vertex> corners, const Ink& ink);
    void thinLine(Point from, Point to, const Ink& ink, Dashes& dashes);
    void wideLine(Point from, Point to, int width, const Ink& ink);
    void joint(Point center, int width, const Ink& ink);
    void drawLine(const Path& path, const Stroke& line);
    void drawShape(const Path& path, const Stroke& outline, const Brush& inside);
    void drawMask(const GlyphMask& mask, Point origin, std::uint32_t pixel);
    void stroke(std::span<const Point> points, const Pen& pen, bool closed);

    DeviceFacts device_;
    double scale_;
    double patternScale_;  // for dashes and hatches, which have the same size as on a screen
    Image image_;
    State state_;
    std::vector<State> saved_;
};

}  // namespace rowvane
