#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/canvas.h"
#include "platform/pdf_content.h"
#include "platform/pdf_file.h"
#include "platform/pdf_path.h"
#include "platform/result.h"

namespace rowvane {

// The paper of a page in its own pixels.
struct PdfPage {
    int resolution = 600;  // pixels to the inch of the drawing
    double scale = 1;      // of the drawing on the paper
    int width = 5100;
    int height = 6600;
    int border = 150;  // on all sides; the canvas begins inside it
};

// Draws pages into a PDF. Texts stay texts, pictures keep their own resolution. Each page goes to the file
// when it ends, so memory doesn't grow with the document.
class PdfCanvas : public Canvas {
 public:
    PdfCanvas();
    ~PdfCanvas() override;

    // For the pages that begin from now on.
    void setPage(const PdfPage& page);

    Status open(const std::string& path, std::u16string_view title);
    Status beginPage();
    Status endPage(int copies = 1);
    // The file takes its name here. Without any page it has an empty one.
    Status close();
    // Leaves no file.
    void abandon();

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
    PdfPage nextPage_;
    PdfPage page_;
    bool inPage_ = false;
    bool inverts_ = false;
    int saved_ = 0;
    std::unique_ptr<Document> document_;
};

}  // namespace rowvane
