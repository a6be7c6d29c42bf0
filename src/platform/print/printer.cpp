#include "platform/print/printer.h"

#include <algorithm>
#include <utility>

#include "platform/draw/installed_fonts.h"
#include "platform/print/papers.h"
#include "platform/print/pdf_document.h"
#include "platform/print/picture_pages.h"
#include "platform/settings.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr std::size_t longestFileName = 200;  // in bytes, without the extension

// Returns the default paper for an unknown code.
const Paper& paperOf(int code) {
    for (int wanted : {code, settings().regional().paperSize})
        if (const auto known = std::ranges::find(papers, wanted, &Paper::code); known != std::end(papers))
            return *known;
    return papers[0];
}

PageFormat pageFor(const DEVMODE& settings, PaperBorder border) {
    Paper paper = paperFor(settings);
    if (settings.dmOrientation == 2) {
        std::swap(paper.width, paper.height);
        // A printer rotates a landscape page, so that its left edge is at the bottom of the sheet.
        border = {.left = border.bottom, .top = border.left, .right = border.top, .bottom = border.right};
    }

    // If the drawing is reduced to half of its size, there is space for twice as much.
    const int scale = settings.dmScale > 0 ? settings.dmScale : 100;
    PageFormat page;
    auto pixels = [&](int size) { return mulDiv(mulDiv(size, page.resolution, 2540), 100, scale); };
    page.scale = scale / 100.0;
    page.width = pixels(paper.width);
    page.height = pixels(paper.height);
    page.border = {pixels(border.left), pixels(border.top), pixels(border.right), pixels(border.bottom)};
    page.usualMargin = pixels(usualBorder);
    return page;
}

// Returns a file name in the current folder. The name of the document comes from the report, so it must not
// contain a path.
std::string fileNameFor(std::u16string_view document) {
    std::string name;
    for (char c : toUtf8(document)) name += c == '/' || static_cast<unsigned char>(c) < 0x20 ? '_' : c;
    if (name.size() > longestFileName) {
        std::size_t end = longestFileName;
        while ((name[end] & 0xC0) == 0x80) --end;
        name.resize(end);
    }
    return (name.empty() ? "Rowvane" : name) + ".pdf";
}

Error noDocument() {
    return {-1, u"There is no open document."};
}

}  // namespace

bool isKnownPaper(int code) {
    return code == customPaper || std::ranges::find(papers, code, &Paper::code) != std::end(papers);
}

Paper paperFor(const DEVMODE& settings) {
    Paper paper = paperOf(settings.dmFields & DM_PAPERSIZE ? settings.dmPaperSize : 0);
    if ((settings.dmFields & DM_PAPERLENGTH) && settings.dmPaperLength > 0)
        paper.height = settings.dmPaperLength * 10;
    if ((settings.dmFields & DM_PAPERWIDTH) && settings.dmPaperWidth > 0)
        paper.width = settings.dmPaperWidth * 10;
    return paper;
}

void DEVMODE::merge(const DEVMODE& changes) {
    struct Member {
        unsigned field;
        int DEVMODE::*value;
    };
    constexpr Member members[] = {
        {DM_ORIENTATION, &DEVMODE::dmOrientation},
        {DM_PAPERSIZE, &DEVMODE::dmPaperSize},
        {DM_PAPERLENGTH, &DEVMODE::dmPaperLength},
        {DM_PAPERWIDTH, &DEVMODE::dmPaperWidth},
        {DM_SCALE, &DEVMODE::dmScale},
        {DM_COPIES, &DEVMODE::dmCopies},
        {DM_DEFAULTSOURCE, &DEVMODE::dmDefaultSource},
        {DM_PRINTQUALITY, &DEVMODE::dmPrintQuality},
        {DM_COLOR, &DEVMODE::dmColor},
        {DM_DUPLEX, &DEVMODE::dmDuplex},
    };
    for (const Member& member : members)
        if (changes.dmFields & member.field) this->*member.value = changes.*member.value;
    dmFields |= changes.dmFields;
}

std::optional<PrinterName> findPrinter(std::u16string_view device) {
    const std::u16string entry = settings().text(u"devices", device);
    if (device.empty() || entry.empty()) return std::nullopt;
    const std::size_t comma = std::min(entry.find(u','), entry.size());
    return PrinterName{entry.substr(0, comma), std::u16string(device),
                       entry.substr(std::min(comma + 1, entry.size()))};
}

std::optional<PrinterName> shrGetDefaultPrinter() {
    return findPrinter(settings().text(u"windows", u"device"));
}

Printer::Printer(PrinterName name, const DEVMODE* settings, const PaperBorder& border)
    : name_(std::move(name)), border_(border) {
    constexpr std::u16string_view pictures = u".png";
    const bool asPictures = !name_.isPdfFile && name_.port.size() > pictures.size() &&
                            equalCaseBlind(name_.port.substr(name_.port.size() - pictures.size()), pictures);
    isForPaper_ = !name_.isPdfFile && !asPictures;
    if (asPictures)
        pages_ = std::make_unique<PicturePages>();
    else
        pages_ = std::make_unique<PdfDocument>();
    ResetDCW(settings ? *settings : DEVMODE{});
}

void Printer::ResetDCW(const DEVMODE& settings) {
    settings_ = {.dmPaperSize = rowvane::settings().regional().paperSize};
    settings_.merge(settings);
    format_ = pageFor(settings_, border_);
    measuring_ = MeasuringCanvas(FontSource::Installed, format_.facts());
}

std::string Printer::fileFor(std::u16string_view document) const {
    const bool isPath = name_.isPdfFile || (!name_.port.empty() && name_.port.back() != u':');
    return isPath ? toUtf8(name_.port) : fileNameFor(document);
}

Status Printer::StartDocW(std::u16string_view document) {
    if (isOpen_) return Error{-1, u"The document before hasn't ended."};
    if (!InstalledFonts::ofMachine().find({})) return Error{-1, u"No font is installed."};
    Status status = pages_->open(fileFor(document), document);
    isOpen_ = bool(status);
    return status;
}

Status Printer::StartPage() {
    if (!isOpen_) return noDocument();
    if (page_) return Error{-1, u"The page before hasn't ended."};
    page_ = &pages_->beginPage(format_);
    return ok();
}

Status Printer::EndPage() {
    if (!page_) return noDocument();
    page_ = nullptr;
    return pages_->endPage(std::clamp(settings_.dmCopies, 1, maximumCopies));
}

Status Printer::EndDoc() {
    if (!isOpen_) return noDocument();
    if (page_)
        if (Status status = EndPage(); !status) return status;
    isOpen_ = false;
    return pages_->close();
}

void Printer::AbortDoc() {
    page_ = nullptr;
    isOpen_ = false;
    pages_->abandon();
}

std::unique_ptr<Printer> CreateDCW(const PrinterName& name, const DEVMODE* settings) {
    if (!findPrinter(name.device)) return nullptr;
    return std::make_unique<Printer>(name, settings);
}

}  // namespace rowvane
