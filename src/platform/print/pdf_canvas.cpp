#include "platform/print/pdf_canvas.h"

#include <algorithm>
#include <utility>

#include "platform/print/pdf_pictures.h"

namespace rowvane {

namespace {

constexpr int screenResolution = 96;  // hatches and dashes look as they do there

std::string reference(int object) {
    return std::to_string(object) + " 0 R";
}

Error noDocument() {
    return {-1, u"There is no open document."};
}

}  // namespace

// One PDF on its way.
struct PdfCanvas::Document {
    Document(std::unique_ptr<PdfFile> target, std::u16string_view name)
        : file(std::move(target)), title(name), pages(file->reserve()), resources(file->reserve()) {}

    std::unique_ptr<PdfFile> file;
    std::u16string title;
    int pages;
    int resources;  // one directory for all pages
    PdfFonts fonts{*file};
    PdfPictures pictures{*file};
    PdfContent content{fonts};
    std::string pageList;
    int pageCount = 0;
};

PdfCanvas::PdfCanvas() {
    setPage({});
}

PdfCanvas::~PdfCanvas() = default;

Status PdfCanvas::open(const std::string& path, std::u16string_view title) {
    if (document_) return Error{-1, u"The document before hasn't ended."};
    auto file = PdfFile::create(path);
    if (!file) return file.error();
    document_ = std::make_unique<Document>(std::move(*file), title);
    return ok();
}

Status PdfCanvas::beginPage() {
    if (!document_) return noDocument();
    if (inPage_) return Error{-1, u"The page before hasn't ended."};
    page_ = nextPage_;
    inPage_ = true;
    inverts_ = false;
    document_->content.clear();
    std::string& operators = document_->content.graphics();
    const double points = 72 * page_.scale / page_.resolution;
    for (double number : {points, 0.0, 0.0, points, page_.border * points, page_.border * points}) {
        appendNumber(operators, number);
        operators += ' ';
    }
    operators += "cm 1 j\n";
    saved_ = 0;
    return ok();
}

Status PdfCanvas::endPage(int copies) {
    if (!document_ || !inPage_) return noDocument();
    while (saved_ > 0) restore();
    document_->content.graphics();  // ends a text
    inPage_ = false;
    PdfFile& file = *document_->file;
    const int content = file.reserve();
    const std::string& operators = document_->content.operators();
    if (inverts_)  // paper has no colour of its own that could be inverted
        file.writeStream(content, "", "1 g 0 0 14400 14400 re f\n" + operators);
    else
        file.writeStream(content, "", operators);

    std::string body = "<</Type/Page/Parent " + reference(document_->pages) + "/Resources " +
                       reference(document_->resources) + "/Contents " + reference(content) + "/MediaBox[0 0 ";
    const double points = 72 * page_.scale / page_.resolution;
    appendNumber(body, page_.width * points);
    body += ' ';
    appendNumber(body, page_.height * points);
    body += "]>>";
    for (int copy = 0; copy < copies; ++copy) {
        const int page = file.reserve();
        file.writeObject(page, body);
        document_->pageList += reference(page) + " ";
        ++document_->pageCount;
    }
    return file.status();
}

Status PdfCanvas::close() {
    if (!document_) return noDocument();
    if (inPage_ || document_->pageCount == 0) {
        if (!inPage_) (void)beginPage();
        (void)endPage();
    }
    const auto document = std::move(document_);
    PdfFile& file = *document->file;
    file.writeObject(document->resources, "<</Font<<" + document->fonts.finish() + ">>/XObject<<" +
                                              document->pictures.imageEntries() + ">>/Pattern<<" +
                                              document->pictures.patternEntries() +
                                              ">>/ExtGState<</Difference<</BM/Difference>>"
                                              "/Multiply<</BM/Multiply>>/Screen<</BM/Screen>>>>>>");
    file.writeObject(document->pages, "<</Type/Pages/Kids[" + document->pageList + "]/Count " +
                                          std::to_string(document->pageCount) + ">>");
    const int catalog = file.reserve();
    file.writeObject(catalog, "<</Type/Catalog/Pages " + reference(document->pages) + ">>");
    const int information = file.reserve();
    std::string title;
    appendTextString(title, document->title);
    file.writeObject(information, "<</Producer(Rowvane)/Title" + title + ">>");
    return file.finish(catalog, information);
}

void PdfCanvas::abandon() {
    inPage_ = false;
    document_.reset();
}

void PdfCanvas::setPage(const PageFormat& page) {
    nextPage_ = page;
    device_.technology = DeviceFacts::Technology::Printer;
    device_.dotsPerInchX = device_.dotsPerInchY = page.resolution;
    device_.width = page.width - 2 * page.border;
    device_.height = page.height - 2 * page.border;
    device_.physicalWidth = page.width;
    device_.physicalHeight = page.height;
    device_.offsetX = device_.offsetY = page.border;
}

PdfPath PdfCanvas::path() {
    return {document_->content.graphics(), page_.height - 2 * page_.border};
}

bool PdfCanvas::setBrush(const Brush& brush) {
    if (brush.style == Brush::Style::None) return false;
    if (brush.style == Brush::Style::Solid) {
        document_->content.fillColor(brush.color);
        return true;
    }
    std::string place;
    const double pixel = 72 * page_.scale / screenResolution;
    const double border = page_.border * 72 * page_.scale / page_.resolution;
    for (double number : {pixel, 0.0, 0.0, pixel, border, border}) {
        appendNumber(place, number);
        place += ' ';
    }
    document_->content.fillPattern(document_->pictures.pattern(brush, place));
    return true;
}

bool PdfCanvas::setPen(const Pen& pen) {
    if (pen.style == Pen::Style::None) return false;
    const int width = std::max(1, pen.width);
    document_->content.strokeColor(pen.color);
    std::string& operators = document_->content.graphics();
    operators += std::to_string(width) + " w [";
    const int pixel = std::max(1, page_.resolution / screenResolution);
    if (width == 1)
        for (int length : dashesOf(pen.style)) operators += std::to_string(length * pixel) + " ";
    operators += "] 0 d\n";
    return true;
}

template <typename Build>
void PdfCanvas::paint(const Pen& pen, const Brush& brush, Build build) {
    if (pen.gaps && !dashesOf(pen.style).empty()) {
        // The colour between the dashes is a line below them.
        paint({.width = pen.width, .color = *pen.gaps}, brush, build);
        paint({.style = pen.style, .width = pen.width, .color = pen.color}, noBrush, build);
        return;
    }
    const bool fills = setBrush(brush);
    const bool outlines = setPen(pen);
    build(path());
    document_->content.graphics() += fills && outlines ? "B*\n" : fills ? "f*\n" : outlines ? "S\n" : "n\n";
}

void PdfCanvas::roundRectangle(const Rect& box, Size corner, const Pen& pen, const Brush& brush) {
    if (!inPage_ || box.isEmpty()) return;
    // An outline runs through the middle of the outermost pixels. Without one the shape is a pixel smaller.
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
    if (!inPage_ || points.size() < 2) return;
    paint(pen, noBrush, [&](PdfPath path) { path.through(points); });
}

void PdfCanvas::polygon(std::span<const Point> points, const Pen& pen, const Brush& brush) {
    if (!inPage_ || points.size() < 2) return;
    paint(pen, brush, [&](PdfPath path) {
        path.through(points);
        path.close();
    });
}

void PdfCanvas::fillRect(const Rect& rectangle, const Brush& brush) {
    if (!inPage_ || rectangle.isEmpty() || !setBrush(brush)) return;
    path().rectangle(rectangle.left, rectangle.top, rectangle.right, rectangle.bottom);
    document_->content.graphics() += "f\n";
}

void PdfCanvas::invertRect(const Rect& rectangle) {
    if (!inPage_ || rectangle.isEmpty()) return;
    inverts_ = true;
    save();
    document_->content.graphics() += "/Difference gs\n";
    fillRect(rectangle, {.color = 0xFFFFFF});
    restore();
}

void PdfCanvas::drawImage(const Image& image, const Rect& source, const Rect& target, ImageMode mode) {
    const Rect part = intersect(source, image.bounds());
    if (!inPage_ || part.isEmpty() || target.isEmpty()) return;
    std::string name;
    if (part == image.bounds()) {
        name = document_->pictures.image(image);
    } else {
        Image cut{part.width(), part.height(), {}};
        for (int y = part.top; y < part.bottom; ++y) {
            const auto row = image.pixels.begin() + static_cast<std::ptrdiff_t>(y) * image.width;
            cut.pixels.insert(cut.pixels.end(), row + part.left, row + part.right);
        }
        name = document_->pictures.image(cut);
    }
    save();
    std::string& operators = document_->content.graphics();
    if (mode == ImageMode::And) operators += "/Multiply gs\n";
    if (mode == ImageMode::Or) operators += "/Screen gs\n";
    const int bottom = page_.height - 2 * page_.border - target.bottom;
    for (int number : {target.width(), 0, 0, target.height(), target.left, bottom})
        operators += std::to_string(number) + " ";
    operators += "cm /" + name + " Do\n";
    restore();
}

void PdfCanvas::save() {
    if (!inPage_) return;
    document_->content.save();
    ++saved_;
}

void PdfCanvas::restore() {
    if (!inPage_ || saved_ == 0) return;
    document_->content.restore();
    --saved_;
}

void PdfCanvas::moveOrigin(int dx, int dy) {
    if (!inPage_) return;
    document_->content.graphics() += "1 0 0 1 " + std::to_string(dx) + " " + std::to_string(-dy) + " cm\n";
}

void PdfCanvas::clip(const Region& region) {
    if (!inPage_) return;
    PdfPath area = path();
    for (const Rect& part : region.rectangles()) area.rectangle(part.left, part.top, part.right, part.bottom);
    if (region.isEmpty()) area.rectangle(0, 0, 0, 0);
    document_->content.graphics() += "W n\n";
}

void PdfCanvas::drawGlyphs(Point origin, const GlyphRun& run, Color color) {
    if (!inPage_) return;
    document_->content.text(origin.x, page_.height - 2 * page_.border - origin.y, run, color);
}

}  // namespace rowvane
