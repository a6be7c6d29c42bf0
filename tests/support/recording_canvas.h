#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/draw/canvas.h"

namespace rowvane {

// Records drawing calls, to repeat them on another canvas or to describe them.
class RecordingCanvas : public Canvas {
 public:
    explicit RecordingCanvas(FontSource fonts = FontSource::Installed, const DeviceFacts& device = {})
        : fonts_(fonts), device_(device) {}

    void replay(Canvas& canvas) const;
    // A line for each call, such as
    //     rectangle 1,1 7,5 pen #000000 brush #FFFFFF
    //     text 10,20 "Total" Arial 12 #000000
    // with coordinates that count from the device's corner, and indented between save and restore.
    std::string describe() const;
    void clear() { calls_.clear(); }

    const DeviceFacts& device() const override { return device_; }
    FontSource fontSource() const override { return fonts_; }
    void save() override;
    void restore() override;
    void moveOrigin(int dx, int dy) override;
    using Canvas::clip;
    void clip(const Region& region) override;
    void fillRect(const Rect& rectangle, const Brush& brush) override;
    void polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) override;
    void polyline(std::span<const Point> points, const Pen& pen) override;
    void drawPath(const Path& path, const Stroke& outline, const Brush& inside) override;
    void rectangle(const Rect& box, const Pen& pen, const Brush& brush) override;
    void ellipse(const Rect& box, const Pen& pen, const Brush& brush) override;
    void roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) override;
    void invertRect(const Rect& rectangle) override;
    void drawFocusRect(const Rect& rectangle) override;
    using Canvas::drawImage;
    void drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) override;
    void drawGlyphs(Point origin, const GlyphRun& run, Color color) override;

 private:
    FontSource fonts_;
    DeviceFacts device_;
    std::vector<std::function<void(Canvas&)>> calls_;
};

}  // namespace rowvane
