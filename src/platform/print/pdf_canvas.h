#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/print/page_device.h"
#include "platform/print/pdf_content.h"
#include "platform/print/pdf_file.h"
#include "platform/print/pdf_path.h"
#include "platform/result.h"

namespace rowvane {

// Draws pages into a PDF. Texts stay texts, pictures keep their own resolution. Each page goes to the file
// when it ends, so memory doesn't grow with the document.
class PdfCanvas : public Canvas, public PageDevice {
 public:
    PdfCanvas();
    ~PdfCanvas() override;

    Canvas& canvas() override { return *this; }
    int resolution() const override { return 600; }
    void setPage(const PageFormat& page) override;

    Status open(const std::string& path, std::u16string_view title) override;
    Status beginPage() override;
    Status endPage(int copies = 1) override;
    // A document without any page gets an empty one.
    Status close() override;
    void abandon() override;

    const DeviceFacts& device() const override { return device_; }
    void save() override;
    void restore() override;
    void moveOrigin(int dx, int dy) override;
    void clip(const Region& region) override;
    void roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) override;
    void polyline(std::span<const Point> points, const Pen& pen) override;
    void polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) override;
    void fillRect(const Rect& rectangle, const Brush& brush) override;
    void invertRect(const Rect& rectangle) override;
    void drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) override;
    void drawGlyphs(Point origin, const GlyphRun& run, Color color) override;

 private:
    struct Document;

    bool setBrush(const Brush& brush);
    bool setPen(const Pen& pen);
    // Fills and outlines the path that build makes.
    template <typename Build>
    void paint(const Pen& pen, const Brush& brush, Build build);
    PdfPath path();

    DeviceFacts device_;
    PageFormat nextPage_;
    PageFormat page_;
    bool inPage_ = false;
    bool inverts_ = false;
    int saved_ = 0;
    std::unique_ptr<Document> document_;
};

}  // namespace rowvane
