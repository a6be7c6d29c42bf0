#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "platform/draw/image_turn.h"
#include "platform/draw/path.h"
#include "platform/draw/picture_detail.h"
#include "platform/draw/region.h"

namespace rowvane {

// A coordinate outside of every device. It is small enough that sums of coordinates don't overflow.
inline constexpr int farAway = 1 << 28;
// Limits a coordinate to the range from -farAway to farAway.
inline int nearby(std::int64_t coordinate) {
    return static_cast<int>(std::clamp<std::int64_t>(coordinate, -farAway, farAway));
}
inline Rect nearby(const Rect& box) {
    return {nearby(box.left), nearby(box.top), nearby(box.right), nearby(box.bottom)};
}

// The resolution for which the widths of hatches and dashes are defined. On paper, they have the same
// physical size.
inline constexpr int screenResolution = 96;

struct Pen {
    enum class Style : std::uint8_t { Solid, Dash, Dot, DashDot, DashDotDot, None, InsideFrame };
    Style style = Style::Solid;
    int width = 1;  // values below 1 have the effect of 1; a wider line is never dashed
    Color color = 0;
    std::optional<Color> gaps = {};  // the color between dashes; without a value: transparent

    bool operator==(const Pen&) const = default;
};
inline constexpr Pen noPen{.style = Pen::Style::None};

// Returns the lengths of the dashes and gaps in pixels, beginning with a dash, or nothing for a solid line.
std::span<const int> dashesOf(Pen::Style style);

struct Brush {
    enum class Style : std::uint8_t { Solid, None, Hatch, Pattern };
    enum class Hatch : std::uint8_t { Horizontal, Vertical, Falling, Rising, Cross, DiagonalCross };
    Style style = Style::Solid;
    Color color = 0xFFFFFF;
    Hatch hatch = Hatch::Horizontal;
    std::optional<Color> gaps = {};  // the color between the lines of a hatch; without a value: transparent
    std::shared_ptr<const Image> pattern = {};  // repeated in both directions
};
inline const Brush noBrush{.style = Brush::Style::None};

// A line along a path, with rounded corners.
struct Stroke {
    double width = 0;  // 0 if there is no line
    Color color = 0;
    Pen::Style style = Pen::Style::Solid;

    bool operator==(const Stroke&) const = default;
};

// How the pixels of a picture are combined with those below them.
enum class ImageMode : std::uint8_t {
    Copy,
    And,  // white keeps the pixels below
    Or,   // black keeps the pixels below
};

// The content of a JPEG file that all programs display in the same way.
struct JpegFile {
    std::string bytes;
    Size size;
    bool isGray = false;
    ImageTurn turn;  // converts its pixels to the picture
};

// An image that doesn't change any more. Documents keep a reference until they have written it.
struct FixedImage {
    std::shared_ptr<const Image> image;
    std::uint64_t number;                       // unique in this process
    std::shared_ptr<const JpegFile> file = {};  // has the same content, maybe with a higher resolution
};

// The properties of a device, in its pixels.
struct DeviceFacts {
    enum class Technology : std::uint8_t { Plotter, Screen, Printer };
    Technology technology = Technology::Screen;
    int dotsPerInchX = 96;
    int dotsPerInchY = 96;
    int width = 1024;  // size of the area on which the device can draw
    int height = 768;
    int physicalWidth = 0;  // size of the paper
    int physicalHeight = 0;
    int offsetX = 0;  // position of the drawing area on the paper
    int offsetY = 0;
    // Margin for reports that don't specify one, if the device can draw up to the edge of the paper.
    int usualMargin = 0;

    bool isPrinter() const { return technology != Technology::Screen; }
};

// The interface for all drawing. A back end draws a screen image or a printed page, or records the calls.
// Pens, brushes and fonts are arguments of each call. The right and bottom edges of rectangles are exclusive.
// A back end must implement the pure virtual functions; the others have implementations that use them.
class Canvas {
 public:
    virtual ~Canvas() = default;

    virtual const DeviceFacts& device() const = 0;
    // Specifies with which fonts text on this canvas is measured and drawn.
    virtual FontSource fontSource() const { return FontSource::Installed; }
    virtual PictureDetail pictureDetail() const { return {}; }

    // save() stores the origin and the clip region, and restore() restores them.
    virtual void save() = 0;
    virtual void restore() = 0;
    virtual void moveOrigin(int dx, int dy) = 0;
    // Restricts the clip region to its intersection with `region`.
    virtual void clip(const Region& region) = 0;
    void clip(const Rect& rectangle) { clip(Region(rectangle)); }

    virtual void fillRect(const Rect& rectangle, const Brush& brush) = 0;
    // Areas that the outline surrounds an even number of times aren't filled.
    virtual void polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) = 0;
    // Doesn't draw the last point.
    virtual void polyline(std::span<const Point> points, const Pen& pen) = 0;
    void line(Point from, Point to, const Pen& pen);
    void setPixel(Point point, Color color);

    // Fills a path and draws its outline, with soft edges if the device supports them. Areas that the outline
    // surrounds an even number of times aren't filled.
    virtual void drawPath(const Path& path, const Stroke& outline, const Brush& inside);

    // Draw closed shapes: the outline is inside the box, and the brush fills the remaining area. Without a
    // pen, the shape is one pixel smaller at the right and bottom.
    virtual void rectangle(const Rect& box, const Pen& pen, const Brush& brush);
    virtual void ellipse(const Rect& box, const Pen& pen, const Brush& brush);
    // Each corner is a quarter of an ellipse of this size.
    virtual void roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush);
    // Draws a frame of one pixel inside the box.
    void frameRect(const Rect& box, const Brush& brush);

    virtual void invertRect(const Rect&) {}
    // Draws a temporary frame, which disappears when it is drawn again. A printed page has none.
    virtual void drawFocusRect(const Rect&) {}

    // Scales a part of a picture to the target. Transparent pixels don't change the target.
    virtual void drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) = 0;
    void drawImage(const Image& image, const Rect& source, const Rect& target) {
        drawImage(image, source, target, ImageMode::Copy);
    }
    void drawImage(const Image& image, Point corner);
    // Draws the complete image. A document contains it only once, even if it is drawn several times.
    virtual void drawFixedImage(const FixedImage& image, const Rect& target);

    // Draws text. shrDrawText and similar functions convert all text to glyphs.
    virtual void drawGlyphs(Point origin, const GlyphRun& run, Color color) = 0;
};

// Saves the origin and clip region of a canvas, and restores them at the end of a block.
class CanvasState {
 public:
    explicit CanvasState(Canvas& canvas) : canvas_(canvas) { canvas_.save(); }
    ~CanvasState() { canvas_.restore(); }
    CanvasState(const CanvasState&) = delete;
    CanvasState& operator=(const CanvasState&) = delete;

 private:
    Canvas& canvas_;
};

}  // namespace rowvane
