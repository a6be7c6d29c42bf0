#pragma once

#include <span>
#include <string>

#include "platform/draw/geometry.h"
#include "platform/draw/path.h"

namespace rowvane {

// Appends a path to the operators of a page. Its coordinates have the y axis of a canvas, which points down,
// and the center of the first pixel is at 0.5.
class PdfPath {
 public:
    PdfPath(std::string& operators, int pageHeight) : operators_(operators), pageHeight_(pageHeight) {}

    void add(const Path&);
    void close() { operators_ += "h\n"; }
    // Appends lines through the centers of these pixels.
    void through(std::span<const Point> pixels);
    void rectangle(double left, double top, double right, double bottom);
    // If the radii are half of the width and height, the result is an ellipse.
    void roundRectangle(double left, double top, double right, double bottom, double radiusX, double radiusY);

 private:
    void move(double x, double y) { point(x, y, " m\n"); }
    void line(double x, double y) { point(x, y, " l\n"); }
    void point(double x, double y, const char* after);
    void curve(double x1, double y1, double x2, double y2, double x3, double y3);

    std::string& operators_;
    int pageHeight_;
};

}  // namespace rowvane
