#pragma once

#include <string>

#include "platform/draw/canvas.h"
#include "platform/print/page_device.h"
#include "platform/print/pdf_content.h"
#include "platform/print/pdf_path.h"

namespace rowvane {

class PdfPictures;

// A page of a PDF document. Text remains text, and pictures keep their resolution.
class PdfCanvas : public Canvas {
 public:
    PdfCanvas(const PageFormat& format, PdfFonts& fonts, PdfPictures& pictures);

    // Returns the operators that draw the page.
    std::string finish();

    const DeviceFacts& device() const override { return device_; }
    PictureDetail pictureDetail() const override {
        return {.scale = format_.scale, .isOnPaper = true, .copiesJpeg = true};
    }
    void save() override { content_.save(); }
    void restore() override { content_.restore(); }
    void moveOrigin(int dx, int dy) override;
    void clip(const Region& region) override;
    void drawPath(const Path& path, const Stroke& outline, const Brush& inside) override;
    void roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) override;
    void polyline(std::span<const Point> points, const Pen& pen) override;
    void polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) override;
    void fillRect(const Rect& rectangle, const Brush& brush) override;
    void invertRect(const Rect& rectangle) override;
    void drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) override;
    void drawFixedImage(const FixedImage& image, const Rect& target) override;
    void drawGlyphs(Point origin, const GlyphRun& run, Color color) override;

 private:
    bool setBrush(const Brush& brush);
    bool setPen(const Pen& pen);
    // Fills and outlines the path that `build` creates.
    template <typename Build>
    void paint(const Pen& pen, const Brush& brush, Build build);
    void place(const std::string& picture, const Rect& target, ImageTurn turn, std::string_view state);
    int bottom() const { return device_.height; }  // y coordinate of the canvas where the page has 0
    PdfPath path() { return {content_.graphics(), bottom()}; }

    PageFormat format_;
    DeviceFacts device_;
    PdfPictures& pictures_;
    PdfContent content_;
    bool inverts_ = false;
};

}  // namespace rowvane
