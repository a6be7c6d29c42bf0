#include "platform/print/pdf_canvas.h"

#include <algorithm>
#include <utility>

#include "platform/print/pdf_pictures.h"

namespace rowvane {

PdfCanvas::PdfCanvas(const PageFormat& format, PdfFonts& fonts, PdfPictures& pictures)
    : format_(format), device_(format.facts()), pictures_(pictures), content_(fonts) {
    std::string& operators = content_.graphics();
    const double points = 72 * format_.scale / format_.resolution;
    const PaperBorder& border = format_.border;
    for (double number : {points, 0.0, 0.0, points, border.left * points, border.bottom * points}) {
        appendNumber(operators, number);
        operators += ' ';
    }
    operators += "cm 1 j\n";
}

std::string PdfCanvas::finish() {
    // Inverting needs a white background, because a page has no color by default.
    return (inverts_ ? "1 g 0 0 14400 14400 re f 0 g\n" : "") + content_.finish();
}

bool PdfCanvas::setBrush(const Brush& brush) {
    if (brush.style == Brush::Style::None) return false;
    if (brush.style == Brush::Style::Solid) {
        content_.fillColor(brush.color);
        return true;
    }
    std::string place;
    const double pixel = 72 * format_.scale / screenResolution;
    const double top = format_.height * 72 * format_.scale / format_.resolution;
    for (double number : {pixel, 0.0, 0.0, pixel, 0.0, top}) {
        appendNumber(place, number);
        place += ' ';
    }
    content_.fillPattern(pictures_.pattern(brush, place));
    return true;
}

bool PdfCanvas::setPen(const Pen& pen) {
    if (pen.style == Pen::Style::None) return false;
    const int width = std::max(1, pen.width);
    content_.pen(pen.color, width, width == 1 ? dashesOf(pen.style) : std::span<const int>(),
                 double(format_.resolution) / screenResolution);
    return true;
}

template <typename Build>
void PdfCanvas::paint(const Pen& pen, const Brush& brush, Build build) {
    if (pen.gaps && !dashesOf(pen.style).empty()) {
        // First draw a solid line in the color of the gaps.
        paint({.width = pen.width, .color = *pen.gaps}, brush, build);
        paint({.style = pen.style, .width = pen.width, .color = pen.color}, noBrush, build);
        return;
    }
    const bool fills = setBrush(brush);
    const bool outlines = setPen(pen);
    build(path());
    content_.graphics() += fills && outlines ? "B*\n" : fills ? "f*\n" : outlines ? "S\n" : "n\n";
}

void PdfCanvas::drawPath(const Path& shape, const Stroke& outline, const Brush& inside) {
    if (shape.isEmpty()) return;
    const bool fills = setBrush(inside);
    const bool outlines = outline.width > 0 && outline.style != Pen::Style::None;
    if (outlines) {
        // Set line width and line ends directly, because PdfContent::pen only supports whole widths.
        content_.save();
        const double pixel = double(format_.resolution) / screenResolution;
        const std::span<const int> dashes = dashesOf(outline.style);
        content_.pen(outline.color, 1);
        std::string& operators = content_.graphics();
        appendNumber(operators, outline.width);
        operators += dashes.empty() ? " w 1 J [" : " w 0 J [";
        for (int length : dashes) {
            appendNumber(operators, length * pixel);
            operators += ' ';
        }
        operators += "] 0 d\n";
    }
    path().add(shape);
    content_.graphics() += fills && outlines ? "B*\n" : fills ? "f*\n" : outlines ? "S\n" : "n\n";
    if (outlines) content_.restore();
}

void PdfCanvas::roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) {
    if (box.isEmpty()) return;
    // The outline runs through the centers of the outermost pixels. Without an outline, the shape is one
    // pixel smaller.
    const bool outlined = pen.style != Pen::Style::None;
    const double inset = !outlined                              ? 0
                         : pen.style == Pen::Style::InsideFrame ? std::max(1, pen.width) / 2.0
                                                                : 0.5;
    const double left = box.left + inset;
    const double top = box.top + inset;
    const double right = box.right - (outlined ? inset : 1);
    const double bottom = box.bottom - (outlined ? inset : 1);
    const double radiusX = std::min(std::abs(corner.width), box.width()) / 2.0 * (right - left) / box.width();
    const double radiusY =
        std::min(std::abs(corner.height), box.height()) / 2.0 * (bottom - top) / box.height();
    paint(pen, brush, [&](PdfPath path) {
        if (radiusX == 0 || radiusY == 0)
            path.rectangle(left, top, right, bottom);
        else
            path.roundRectangle(left, top, right, bottom, radiusX, radiusY);
    });
}

void PdfCanvas::polyline(std::span<const Point> points, const Pen& pen) {
    if (points.size() < 2) return;
    paint(pen, noBrush, [&](PdfPath path) { path.through(points); });
}

void PdfCanvas::polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) {
    if (points.size() < 2) return;
    paint(pen, brush, [&](PdfPath path) {
        path.through(points);
        path.close();
    });
}

void PdfCanvas::fillRect(const Rect& rectangle, const Brush& brush) {
    if (rectangle.isEmpty() || !setBrush(brush)) return;
    path().rectangle(rectangle.left, rectangle.top, rectangle.right, rectangle.bottom);
    content_.graphics() += "f\n";
}

void PdfCanvas::invertRect(const Rect& rectangle) {
    if (rectangle.isEmpty()) return;
    inverts_ = true;
    // Invert with a white picture, not with an area, because PDF viewers soften the edges of areas.
    static const Image white{1, 1, {0xFFFFFFFF}};
    place(pictures_.image(white), rectangle, {}, "/Difference gs\n");
}

void PdfCanvas::drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) {
    const Rect part = intersect(source, image.bounds());
    if (part.isEmpty() || target.isEmpty()) return;
    const std::string_view state = mode == ImageMode::And  ? "/Multiply gs\n"
                                   : mode == ImageMode::Or ? "/Screen gs\n"
                                                           : "";
    if (part == image.bounds()) return place(pictures_.image(image), target, {}, state);
    Image cut{part.width(), part.height(), {}};
    for (int y = part.top; y < part.bottom; ++y) {
        const auto row = image.pixels.begin() + static_cast<std::ptrdiff_t>(y) * image.width;
        cut.pixels.insert(cut.pixels.end(), row + part.left, row + part.right);
    }
    place(pictures_.image(cut), target, {}, state);
}

void PdfCanvas::drawFixedImage(const FixedImage& image, const Rect& target) {
    if (image.image->bounds().isEmpty() || target.isEmpty()) return;
    place(pictures_.image(image), target, image.file ? image.file->turn : ImageTurn{}, "");
}

// A PDF picture has a size of one unit. The matrix scales it to the target.
void PdfCanvas::place(const std::string& picture, const Rect& target, ImageTurn turn,
                      std::string_view state) {
    const auto corner = [&](bool right, bool top) {
        bool isRight = right != turn.mirrorsX, isTop = top != turn.mirrorsY;
        if (turn.swapsAxes) isRight = !std::exchange(isTop, !isRight);
        return Point{isRight ? target.right : target.left, bottom() - (isTop ? target.top : target.bottom)};
    };
    const Point origin = corner(false, false), right = corner(true, false), top = corner(false, true);
    save();
    std::string& operators = content_.graphics();
    operators += state;
    for (int number :
         {right.x - origin.x, right.y - origin.y, top.x - origin.x, top.y - origin.y, origin.x, origin.y})
        operators += std::to_string(number) + " ";
    operators += "cm /" + picture + " Do\n";
    restore();
}

void PdfCanvas::moveOrigin(int dx, int dy) {
    content_.graphics() += "1 0 0 1 " + std::to_string(dx) + " " + std::to_string(-dy) + " cm\n";
}

void PdfCanvas::clip(const Region& region) {
    PdfPath area = path();
    for (const Rect& part : region.rectangles()) area.rectangle(part.left, part.top, part.right, part.bottom);
    if (region.isEmpty()) area.rectangle(0, 0, 0, 0);
    content_.graphics() += "W n\n";
}

void PdfCanvas::drawGlyphs(Point origin, const GlyphRun& run, Color color) {
    content_.text(origin.x, bottom() - origin.y, run, color);
}

}  // namespace rowvane
