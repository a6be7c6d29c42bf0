#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/draw/measuring_canvas.h"
#include "platform/print/page_device.h"
#include "platform/result.h"

namespace rowvane {

// Which members of a DEVMODE are set.
enum DevModeFields : unsigned {
    DM_ORIENTATION = 0x1,
    DM_PAPERSIZE = 0x2,
    DM_PAPERLENGTH = 0x4,
    DM_PAPERWIDTH = 0x8,
    DM_SCALE = 0x10,
    DM_COPIES = 0x100,
    DM_DEFAULTSOURCE = 0x200,
    DM_PRINTQUALITY = 0x400,
    DM_COLOR = 0x800,
    DM_DUPLEX = 0x1000,
};

inline constexpr int customPaper = 256;
// Whether there is paper with this number; other numbers print on the usual one.
bool isKnownPaper(int code);

// The settings of a print job, as reports and dialogs exchange them.
struct DEVMODE {
    unsigned dmFields = 0;
    int dmOrientation = 1;  // 1 upright, 2 landscape
    int dmPaperSize = 1;    // 1 letter, 5 legal, 9 A4, …; customPaper: the next two
    int dmPaperLength = 0;  // 0.1 mm
    int dmPaperWidth = 0;   // 0.1 mm
    int dmScale = 100;      // per cent
    int dmCopies = 1;       // of each page
    int dmDefaultSource = 1;
    int dmPrintQuality = -4;
    int dmColor = 2;  // 1 monochrome, 2 colour
    int dmDuplex = 1;

    // Takes over the members that are set in the other.
    void merge(const DEVMODE& changes);
};
// As it lies in the tray, whichever way the report stands on it.
Paper paperFor(const DEVMODE&);

struct PrinterName {
    std::u16string driver;
    std::u16string device;
    std::u16string port;
    bool isPdfFile = false;  // the port is the name of one, whatever it looks like
};

// The port of the desktop's printers, all others write files.
inline constexpr std::u16string_view desktopPort = u"desktop:";

// The printer with this name in the "devices" settings, whose entries read driver,port.
std::optional<PrinterName> findPrinter(std::u16string_view device);
std::optional<PrinterName> shrGetDefaultPrinter();

// The most copies that a printer makes by itself (DC_COPIES).
inline constexpr int maximumCopies = 99;

// A printer that writes its pages into a PDF, or as pictures when its port is a path that ends in ".png".
class Printer {
 public:
    // The border is that of the paper in the tray, in 0.01 mm. In files nothing hinders a report that wants
    // to draw up to the edge.
    explicit Printer(PrinterName name, const DEVMODE* settings, const PaperBorder& border = {});

    // The page that has begun; between pages one to measure with.
    Canvas& canvas() { return page_ ? *page_ : measuring_; }
    const DEVMODE& settings() const { return settings_; }

    // Changes paper, scale and copies from the next page on.
    void ResetDCW(const DEVMODE& settings);
    // Where the next document goes, in place of the printer's own port.
    void SetPort(std::u16string port) { name_.port = std::move(port); }

    // Where a document goes: to the port when that is a path, else to a file named after the document.
    std::string fileFor(std::u16string_view document) const;
    Status StartDocW(std::u16string_view document);
    Status StartPage();
    Status EndPage();
    // Only now the file gets its name. An error here means that there is none.
    Status EndDoc();
    void AbortDoc();

 private:
    PrinterName name_;
    DEVMODE settings_;
    PaperBorder border_;
    std::unique_ptr<PageDevice> pages_;
    PageFormat format_;
    MeasuringCanvas measuring_{FontSource::Installed};
    Canvas* page_ = nullptr;
    bool isOpen_ = false;
};

// Null for an unknown printer.
std::unique_ptr<Printer> CreateDCW(const PrinterName& name, const DEVMODE* settings = nullptr);

}  // namespace rowvane
