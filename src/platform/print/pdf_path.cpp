#include "platform/print/pdf_path.h"

#include "platform/print/pdf_file.h"

namespace rowvane {

void PdfPath::point(double x, double y, const char* after) {
    appendNumber(operators_, x);
    operators_ += ' ';
    appendNumber(operators_, pageHeight_ - y);
    operators_ += after;
}

void PdfPath::curve(double x1, double y1, double x2, double y2, double x3, double y3) {
    point(x1, y1, " ");
    point(x2, y2, " ");
    point(x3, y3, " c\n");
}

void PdfPath::add(const Path& path) {
    const PathPoint* place = path.points().data();
    for (Path::Step step : path.steps()) {
        switch (step) {
            case Path::Step::Move:
                move(place->x, place->y);
                ++place;
                break;
            case Path::Step::Line:
                line(place->x, place->y);
                ++place;
                break;
            case Path::Step::Curve:
                curve(place[0].x, place[0].y, place[1].x, place[1].y, place[2].x, place[2].y);
                place += 3;
                break;
            case Path::Step::Close:
                close();
                break;
        }
    }
}

void PdfPath::through(std::span<const Point> pixels) {
    bool isFirst = true;
    for (const Point& pixel : pixels) {
        point(pixel.x + 0.5, pixel.y + 0.5, isFirst ? " m\n" : " l\n");
        isFirst = false;
    }
}

void PdfPath::rectangle(double left, double top, double right, double bottom) {
    point(left, bottom, " ");
    appendNumber(operators_, right - left);
    operators_ += ' ';
    appendNumber(operators_, bottom - top);
    operators_ += " re\n";
}

void PdfPath::roundRectangle(double left, double top, double right, double bottom, double radiusX,
                             double radiusY) {
    // Bézier control points at this share of the radius give a quarter of a circle.
    constexpr double quarterCircle = 0.5522847498;
    const double x = radiusX * (1 - quarterCircle);
    const double y = radiusY * (1 - quarterCircle);
    move(left + radiusX, top);
    line(right - radiusX, top);
    curve(right - x, top, right, top + y, right, top + radiusY);
    line(right, bottom - radiusY);
    curve(right, bottom - y, right - x, bottom, right - radiusX, bottom);
    line(left + radiusX, bottom);
    curve(left + x, bottom, left, bottom - y, left, bottom - radiusY);
    line(left, top + radiusY);
    curve(left, top + y, left + x, top, left + radiusX, top);
    close();
}

}  // namespace rowvane
