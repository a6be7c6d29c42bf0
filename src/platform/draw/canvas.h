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
#include "platform/draw/region.h"

namespace rowvane {

// Far outside of every device, and still small enough to calculate with.
inline constexpr int farAway = 1 << 28;
inline int nearby(std::int64_t coordinate) {
    return static_cast<int>(std::clamp<std::int64_t>(coordinate, -farAway, farAway));
}
inline Rect nearby(const Rect& box) {
    return {nearby(box.left), nearby(box.top), nearby(box.right), nearby(box.bottom)};
}

// Hatches and dashes look on paper as they do at so many pixels to the inch.
inline constexpr int screenResolution = 96;

struct Pen {
    enum class Style : std::uint8_t { Solid, Dash, Dot, DashDot, DashDotDot, None, InsideFrame };
    Style style = Style::Solid;
    int width = 1;  // below 1 like 1; a wider line has no gaps
    Color color = 0;
    std::optional<Color> gaps = {};  // the colour between dashes; none: transparent

    bool operator==(const Pen&) const = default;
};
inline constexpr Pen noPen{.style = Pen::Style::None};

// How many pixels of a line are drawn, left out, drawn … in this style; empty for a line without gaps.
std::span<const int> dashesOf(Pen::Style style);

struct Brush {
    enum class Style : std::uint8_t { Solid, None, Hatch, Pattern };
    enum class Hatch : std::uint8_t { Horizontal, Vertical, Falling, Rising, Cross, DiagonalCross };
    Style style = Style::Solid;
    Color color = 0xFFFFFF;
    Hatch hatch = Hatch::Horizontal;
    std::optional<Color> gaps = {};             // the colour between the lines of a hatch; none: transparent
    std::shared_ptr<const Image> pattern = {};  // repeated in both directions
};
inline const Brush noBrush{.style = Brush::Style::None};

// A line along a path, with round corners.
struct Stroke {
    double width = 0;  // 0: none
    Color color = 0;
    Pen::Style style = Pen::Style::Solid;

    bool operator==(const Stroke&) const = default;
};

// How the pixels of a picture meet those below.
enum class ImageMode : std::uint8_t {
    Copy,
    And,  // white leaves what is there
    Or,   // black leaves what is there
};

// The content of a JPEG file that every reader shows alike.
struct JpegFile {
    std::string bytes;
    Size size;
    bool isGray = false;
    ImageTurn turn;  // that makes the picture from its pixels
};

// An image that doesn't change any more. Documents keep it until they have written it.
struct FixedImage {
    std::shared_ptr<const Image> image;
    std::uint64_t number;                       // no other image of this process has it
    std::shared_ptr<const JpegFile> file = {};  // that shows the same; may have finer pixels
};

// What a device says of itself, in its pixels.
struct DeviceFacts {
    enum class Technology : std::uint8_t { Plotter, Screen, Printer };
    Technology technology = Technology::Screen;
    int dotsPerInchX = 96;
    int dotsPerInchY = 96;
    int width = 1024;  // where drawing is possible
    int height = 768;
    int physicalWidth = 0;  // the paper, and how far inside it drawing begins
    int physicalHeight = 0;
    int offsetX = 0;
    int offsetY = 0;
    int usualMargin = 0;  // where nobody wants another and the device could draw up to the edge

    bool isPrinter() const { return technology != Technology::Screen; }
};

// Whatever can be drawn on. Everything visible goes through here: a back end is a screen image, a printed
// page, a record of the calls. Pens, brushes and fonts come with each call. Right and bottom edges lie
// outside. A back end has to know a few calls; the others are built from them until it knows better.
class Canvas {
 public:
    virtual ~Canvas() = default;

    virtual const DeviceFacts& device() const = 0;
    // Where the fonts come from that texts on this canvas are measured and drawn with.
    virtual FontSource fontSource() const { return FontSource::Installed; }

    // Origin and clip are kept by save and come back with restore.
    virtual void save() = 0;
    virtual void restore() = 0;
    virtual void moveOrigin(int dx, int dy) = 0;
    // Only what lies in the region too is drawn from now on.
    virtual void clip(const Region& region) = 0;
    void clip(const Rect& rectangle) { clip(Region(rectangle)); }

    virtual void fillRect(const Rect& rectangle, const Brush& brush) = 0;
    // Areas that the outline surrounds an even number of times stay empty.
    virtual void polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) = 0;
    // The last point isn't drawn.
    virtual void polyline(std::span<const Point> points, const Pen& pen) = 0;
    void line(Point from, Point to, const Pen& pen);
    void setPixel(Point point, Color color);

    // Fills a path and draws its outline, with soft edges where the device has them. Areas that it surrounds
    // an even number of times stay empty.
    virtual void drawPath(const Path& path, const Stroke& outline, const Brush& inside);

    // Closed shapes: the pen draws along the inside of the box, the brush fills the rest. Without a pen the
    // shape is one pixel smaller at the right and bottom.
    virtual void rectangle(const Rect& box, const Pen& pen, const Brush& brush);
    virtual void ellipse(const Rect& box, const Pen& pen, const Brush& brush);
    // The corners are quarters of an ellipse of this size.
    virtual void roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush);
    // A frame of one pixel along the inside.
    void frameRect(const Rect& box, const Brush& brush);

    virtual void invertRect(const Rect&) {}
    // Marks for the moment that vanish when they are drawn a second time. A printed page has none.
    virtual void drawFocusRect(const Rect&) {}

    // Stretches a part of a picture to the target. Where the picture is transparent, nothing changes.
    virtual void drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) = 0;
    void drawImage(const Image& image, const Rect& source, const Rect& target) {
        drawImage(image, source, target, ImageMode::Copy);
    }
    void drawImage(const Image& image, Point corner);
    // The whole image. A document holds it once, however often it is drawn.
    virtual void drawFixedImage(const FixedImage& image, const Rect& target);

    // All text comes as glyphs: shrDrawText and its kin find them.
    virtual void drawGlyphs(Point origin, const GlyphRun& run, Color color) = 0;
};

// Keeps origin and clip of a canvas for the time of a block.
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
