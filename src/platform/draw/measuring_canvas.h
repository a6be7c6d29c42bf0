/*
 * Answers what layout asks of a canvas, the device facts and the font source, from values fixed at
 * construction, while the state and drawing calls have empty bodies.
 */
#pragma once

#include "platform/draw/canvas.h"

namespace rowvane {

// A canvas for layout without a device. It has a resolution and fonts, but draws nothing.
class MeasuringCanvas : public Canvas {
 public:
    // The device facts are copied into device_, so the argument may be a temporary, as the default
    // is.
    explicit MeasuringCanvas(FontSource fonts = FontSource::MeasuringOnly, const DeviceFacts& device = {})
        : fonts_(fonts), device_(device) {}

    const DeviceFacts& device() const override { return device_; }
    FontSource fontSource() const override { return fonts_; }
    // With no origin, clip or drawing to keep, calls to save() and restore() needn't be paired
    // here.
    void save() override {}
    void restore() override {}
    void moveOrigin(int, int) override {}
    void clip(const Region&) override {}
    void fillRect(const Rect&, const Brush&) override {}
    void polygon(std::span<const Point>, const Pen&, const Brush&) override {}
    void polyline(std::span<const Point>, const Pen&) override {}
    void drawPath(const Path&, const Stroke&, const Brush&) override {}
    void rectangle(const Rect&, const Pen&, const Brush&) override {}
    void roundRectangle(const Rect&, Size, const Pen&, const Brush&) override {}
    void drawImage(const Image&, const Rect&, const Rect&, ImageMode) override {}
    void drawGlyphs(Point, const GlyphRun&, Color) override {}

 private:
    FontSource fonts_;
    DeviceFacts device_;
};

}  // namespace rowvane
