#include "tests/support/recording_canvas.h"

#include <algorithm>
#include <cmath>

#include "platform/text/text.h"

namespace rowvane {

namespace {

// Describes each call in a line of text.
class Describer : public Canvas {
 public:
    explicit Describer(const DeviceFacts& device) : device_(device) {}

    const std::string& text() const { return text_; }

    const DeviceFacts& device() const override { return device_; }
    void save() override { origins_.push_back(origins_.back()); }
    void restore() override {
        if (origins_.size() > 1) origins_.pop_back();
    }
    void moveOrigin(int dx, int dy) override {
        origins_.back().x += dx;
        origins_.back().y += dy;
    }
    void clip(const Region& region) override {
        begin("clip");
        for (const Rect& part : region.rectangles()) add(part);
        end();
    }
    void fillRect(const Rect& rectangle, const Brush& brush) override {
        begin("fill");
        add(rectangle);
        add(brush);
        end();
    }
    void polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) override {
        begin("polygon");
        for (Point point : points) add(point);
        add(pen);
        add(brush);
        end();
    }
    void polyline(std::span<const Point> points, const Pen& pen) override {
        begin("line");
        for (Point point : points) add(point);
        add(pen);
        end();
    }
    void drawPath(const Path& path, const Stroke& outline, const Brush& inside) override {
        begin("path");
        for (PathPoint point : path.points())
            add(Point{static_cast<int>(std::lround(point.x)), static_cast<int>(std::lround(point.y))});
        if (outline.width > 0)
            add(Pen{outline.style, static_cast<int>(std::lround(outline.width)), outline.color});
        add(inside);
        end();
    }
    void rectangle(const Rect& box, const Pen& pen, const Brush& brush) override {
        shape("rectangle", box, pen, brush);
    }
    void ellipse(const Rect& box, const Pen& pen, const Brush& brush) override {
        shape("ellipse", box, pen, brush);
    }
    void roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) override {
        begin("round");
        add(box);
        text_ += " corner " + std::to_string(corner.width) + "x" + std::to_string(corner.height);
        add(pen);
        add(brush);
        end();
    }
    void invertRect(const Rect& rectangle) override { mark("invert", rectangle); }
    void drawFocusRect(const Rect& rectangle) override { mark("focus", rectangle); }
    void drawImage(const Image& image, const Rect&, const Rect& target, ImageMode) override {
        begin("image");
        add(target);
        text_ += " of " + std::to_string(image.width) + "x" + std::to_string(image.height);
        end();
    }
    void drawGlyphs(Point origin, const GlyphRun& run, Color color) override {
        std::size_t first = run.text.size(), last = 0;
        for (const Glyph& glyph : run.glyphs) {
            if (!glyph.textLength) continue;
            first = std::min<std::size_t>(first, glyph.textStart);
            last = std::max<std::size_t>(last, std::size_t{glyph.textStart} + glyph.textLength);
        }
        begin("text");
        add(origin);
        text_ += " \"";
        if (first < last) text_ += toUtf8(run.text.substr(first, last - first));
        text_ += '"';
        if (run.font) {
            const Font& font = run.font->description();
            text_ += ' ' + toUtf8(font.face) + ' ' + std::to_string(run.font->em());
            if (font.weight >= 600) text_ += " bold";
            if (font.italic) text_ += " italic";
        }
        add(color);
        end();
    }

 private:
    void begin(const char* call) {
        text_.append(2 * (origins_.size() - 1), ' ');
        text_ += call;
    }
    void end() { text_ += '\n'; }
    void shape(const char* call, const Rect& box, const Pen& pen, const Brush& brush) {
        begin(call);
        add(box);
        add(pen);
        add(brush);
        end();
    }
    void mark(const char* call, const Rect& rectangle) {
        begin(call);
        add(rectangle);
        end();
    }

    void add(Point point) {
        text_ += ' ' + std::to_string(std::int64_t{point.x} + origins_.back().x) + ',' +
                 std::to_string(std::int64_t{point.y} + origins_.back().y);
    }
    void add(const Rect& rectangle) {
        add(Point{rectangle.left, rectangle.top});
        add(Point{rectangle.right, rectangle.bottom});
    }
    void add(Color color) {
        constexpr char digits[] = "0123456789ABCDEF";
        text_ += " #";
        for (int shift : {4, 0, 12, 8, 20, 16}) text_ += digits[color >> shift & 15];
    }
    void add(const Pen& pen) {
        constexpr const char* styles[] = {"", "dash", "dot", "dashdot", "dashdotdot", "", "inside"};
        if (pen.style == Pen::Style::None) return;
        text_ += " pen";
        add(pen.color);
        if (pen.width > 1) text_ += " width " + std::to_string(pen.width);
        if (pen.style != Pen::Style::Solid) text_ += std::string(" ") + styles[static_cast<int>(pen.style)];
    }
    void add(const Brush& brush) {
        if (brush.style == Brush::Style::None) return;
        text_ += " brush";
        if (brush.style == Brush::Style::Pattern) {
            text_ += " pattern";
            return;
        }
        add(brush.color);
        if (brush.style == Brush::Style::Hatch) {
            text_ += " hatch " + std::to_string(static_cast<int>(brush.hatch));
        }
    }

    const DeviceFacts& device_;
    std::vector<Point> origins_{{}};
    std::string text_;
};

}  // namespace

void RecordingCanvas::replay(Canvas& canvas) const {
    for (const auto& call : calls_) call(canvas);
}

std::string RecordingCanvas::describe() const {
    Describer describer(device_);
    replay(describer);
    return describer.text();
}

void RecordingCanvas::save() {
    calls_.emplace_back([](Canvas& canvas) { canvas.save(); });
}

void RecordingCanvas::restore() {
    calls_.emplace_back([](Canvas& canvas) { canvas.restore(); });
}

void RecordingCanvas::moveOrigin(int dx, int dy) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.moveOrigin(dx, dy); });
}

void RecordingCanvas::clip(const Region& region) {
    calls_.emplace_back([region](Canvas& canvas) { canvas.clip(region); });
}

void RecordingCanvas::fillRect(const Rect& rectangle, const Brush& brush) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.fillRect(rectangle, brush); });
}

void RecordingCanvas::polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) {
    calls_.emplace_back([corners = std::vector(points.begin(), points.end()), pen, brush](Canvas& canvas) {
        canvas.polygon(corners, pen, brush);
    });
}

void RecordingCanvas::polyline(std::span<const Point> points, const Pen& pen) {
    calls_.emplace_back([corners = std::vector(points.begin(), points.end()), pen](Canvas& canvas) {
        canvas.polyline(corners, pen);
    });
}

void RecordingCanvas::drawPath(const Path& path, const Stroke& outline, const Brush& inside) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.drawPath(path, outline, inside); });
}

void RecordingCanvas::rectangle(const Rect& box, const Pen& pen, const Brush& brush) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.rectangle(box, pen, brush); });
}

void RecordingCanvas::ellipse(const Rect& box, const Pen& pen, const Brush& brush) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.ellipse(box, pen, brush); });
}

void RecordingCanvas::roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.roundRectangle(box, corner, pen, brush); });
}

void RecordingCanvas::invertRect(const Rect& rectangle) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.invertRect(rectangle); });
}

void RecordingCanvas::drawFocusRect(const Rect& rectangle) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.drawFocusRect(rectangle); });
}

void RecordingCanvas::drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) {
    calls_.emplace_back([=](Canvas& canvas) { canvas.drawImage(image, source, target, mode); });
}

void RecordingCanvas::drawGlyphs(Point origin, const GlyphRun& run, Color color) {
    calls_.emplace_back([origin, font = run.font, glyphs = std::vector(run.glyphs.begin(), run.glyphs.end()),
                         text = std::u16string(run.text), color](Canvas& canvas) {
        canvas.drawGlyphs(origin, {font, glyphs, text}, color);
    });
}

}  // namespace rowvane
