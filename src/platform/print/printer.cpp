#include "platform/print/printer.h"

#include <algorithm>
#include <utility>

#include "platform/print/pdf_canvas.h"
#include "platform/print/picture_pages.h"
#include "platform/settings.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int unprintableBorder = 635;        // 0.01 mm
constexpr std::size_t longestFileName = 200;  // bytes, leaves room for an ending

// Upright, in 0.01 mm.
struct Paper {
    int code;
    int width;
    int height;
};
constexpr Paper papers[] = {
    {1, 21590, 27940},   // letter
    {3, 27940, 43180},   // tabloid
    {5, 21590, 35560},   // legal
    {7, 18415, 26670},   // executive
    {8, 29700, 42000},   // A3
    {9, 21000, 29700},   // A4
    {11, 14800, 21000},  // A5
    {13, 18200, 25700},  // B5
};

PageFormat pageFor(const DEVMODE& settings, int resolution) {
    Paper paper = papers[0];
    for (const Paper& known : papers)
        if (known.code == settings.dmPaperSize) paper = known;
    if ((settings.dmFields & DM_PAPERLENGTH) && settings.dmPaperLength > 0)
        paper.height = settings.dmPaperLength * 10;
    if ((settings.dmFields & DM_PAPERWIDTH) && settings.dmPaperWidth > 0)
        paper.width = settings.dmPaperWidth * 10;
    if (settings.dmOrientation == 2) std::swap(paper.width, paper.height);

    // On paper that is drawn on at half the size there is room for twice as much.
    const int scale = settings.dmScale > 0 ? settings.dmScale : 100;
    auto pixels = [=](int size) { return mulDiv(mulDiv(size, resolution, 2540), 100, scale); };
    PageFormat page;
    page.resolution = resolution;
    page.scale = scale / 100.0;
    page.width = pixels(paper.width);
    page.height = pixels(paper.height);
    page.border = pixels(unprintableBorder);
    return page;
}

// Names of documents come from reports: they name a file in the current folder and nothing else.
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

}  // namespace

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

bool shrPrintAvailable() {
    return shrGetDefaultPrinter().has_value();
}

std::optional<DEVMODE> DocumentPropertiesW(std::u16string_view device, const DEVMODE* changes) {
    if (!findPrinter(device)) return std::nullopt;
    DEVMODE result;
    result.dmDeviceName = device;
    if (changes) result.merge(*changes);
    return result;
}

Printer::Printer(PrinterName name, const DEVMODE* settings) : name_(std::move(name)) {
    constexpr std::u16string_view pictures = u".png";
    bool asPictures = name_.port.size() > pictures.size() &&
                      equalCaseBlind(name_.port.substr(name_.port.size() - pictures.size()), pictures);
    if (asPictures)
        pages_ = std::make_unique<PicturePages>();
    else
        pages_ = std::make_unique<PdfCanvas>();
    ResetDCW(settings ? *settings : DEVMODE{});
}

void Printer::ResetDCW(const DEVMODE& settings) {
    settings_ = {};
    settings_.merge(settings);
    pages_->setPage(pageFor(settings_, pages_->resolution()));
}

Status Printer::StartDocW(std::u16string_view document) {
    const bool isPath = !name_.port.empty() && name_.port.back() != u':';
    return pages_->open(isPath ? toUtf8(name_.port) : fileNameFor(document), document);
}

Status Printer::StartPage() {
    return pages_->beginPage();
}

Status Printer::EndPage() {
    Status status = pages_->endPage(std::clamp(settings_.dmCopies, 1, maximumCopies));
    if (status && goesOn_ && !goesOn_()) return Error{-1, u"The print job was cancelled."};
    return status;
}

Status Printer::EndDoc() {
    return pages_->close();
}

void Printer::AbortDoc() {
    pages_->abandon();
}

std::unique_ptr<Printer> CreateDCW(const PrinterName& name, const DEVMODE* settings) {
    if (!findPrinter(name.device)) return nullptr;
    return std::make_unique<Printer>(name, settings);
}

}  // namespace rowvane
