#include "saveas/save_pdf.h"

#include <hb-ot.h>

#include <filesystem>
#include <map>
#include <memory>
#include <sstream>
#include <system_error>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "layout/printer.h"
#include "paint/print_job.h"
#include "platform/draw/font.h"
#include "platform/draw/typeface.h"
#include "platform/files.h"
#include "platform/print/printer.h"
#include "platform/run_program.h"
#include "platform/settings.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"
#include "saveas/report_page.h"
#include "xml/export_settings.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

using std::filesystem::path;

constexpr char noDocument[] = "This report can't be written as XSL-FO.";

// A folder for this user alone, which goes with everything in it.
class TemporaryFolder {
 public:
    TemporaryFolder() {
        std::error_code error;
        std::string name = (std::filesystem::temp_directory_path(error) / "rowvane-XXXXXX").string();
        if (!error && mkdtemp(name.data())) path_ = name;
    }
    ~TemporaryFolder() {
        std::error_code ignored;
        if (!path_.empty()) std::filesystem::remove_all(path_, ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;

    const path& get() const { return path_; }

 private:
    path path_;
};

Status copyFile(const std::string& from, const std::string& to) {
    Result<std::string> content = readFile(from);
    if (!content) return content.error();
    Result<OutputFile> file = OutputFile::create(to);
    if (!file) return file.error();
    file->write(*content);
    return file->close();
}

const RVPDFExport* pdfSettings(const RVInstance& instance) {
    for (const auto& settings : instance.settings)
        if (auto* pdf = dynamic_cast<const RVPDFExport*>(settings.get())) return pdf;
    return nullptr;
}

// A job on a printer that makes PDF, whatever the file is called.
Status printPdf(RVInstance& instance, const std::string& target, bool ownPrinter) {
    const TemporaryFolder folder;
    if (folder.get().empty()) return Error{-1, u"There is no temporary folder."};
    const std::string pages = (folder.get() / "pages.pdf").string();
    RVPrinter settings(instance);
    std::optional<PrinterName> name = shrGetDefaultPrinter();
    if (ownPrinter && settings.GetPrinterDC()) name = settings.name();
    if (!name) return Error{-1, u"There is no printer."};
    name->port = fromUtf8(pages);
    const DEVMODE mode = settings.BuildDevMode();
    const std::unique_ptr<Printer> printer = CreateDCW(*name, &mode);
    if (!printer) return Error{-1, u"There is no printer."};
    if (Status started = printer->StartDocW(instance.print.documentName); !started) return started;
    if (Status printed = rvPrint(instance, {.printer = printer.get()}); !printed) return printed;
    if (Status ended = printer->EndDoc(); !ended) return ended;
    return copyFile(pages, target);
}

std::u16string fileAddress(const std::string& file) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string address = "file://";
    for (unsigned char byte : file) {
        const bool isPlain = std::isalnum(byte) || std::string_view("/-_.~").find(static_cast<char>(byte)) !=
                                                       std::string_view::npos;
        if (isPlain)
            address += static_cast<char>(byte);
        else
            address.append(1, '%').append(1, digits[byte >> 4]).append(1, digits[byte & 15]);
    }
    return fromUtf8(address);
}

// Formatters would fetch other addresses from the network.
std::u16string pictureAddress(std::u16string_view name) {
    const std::optional<std::string> found = shrFileFind(toUtf8(name));
    if (!found) return {};
    std::error_code error;
    const path file = std::filesystem::absolute(*found, error);
    return error ? std::u16string() : fileAddress(file.string());
}

// The font file with the most of the letters that the families known to every formatter lack.
const Typeface* fontFor(std::u16string_view document) {
    constexpr int western = 1252;
    const std::shared_ptr<const RealFont> font = shrFontCreate({.height = -12, .face = u"Arial"});
    std::map<const Typeface*, int> letters;
    for (char16_t unit : document)
        if (unit > 0x7F && (unit < 0xD800 || unit >= 0xE000) &&
            !CodePage::of(western).encode(std::u16string_view(&unit, 1)))
            ++letters[font->fallbackFor(unit).typeface()];
    const Typeface* best = nullptr;
    for (const auto& [typeface, count] : letters)
        if (typeface && (!best || count > letters[best])) best = typeface;
    return best;
}

std::string configuration(std::u16string_view document) {
    std::string text =
        "<?xml version=\"1.0\"?>\n<fop version=\"1.0\"><renderers><renderer mime=\"application/pdf\"><fonts>";
    if (const Typeface* typeface = fontFor(document)) {
        text += "<font embed-url=\"" + toUtf8(fileAddress(typeface->file().path)) + "\"";
        if (typeface->file().path.ends_with(".ttc")) {
            char name[128] = {};
            unsigned size = sizeof name;
            hb_ot_name_get_utf8(typeface->face(), HB_OT_NAME_ID_FULL_NAME, HB_LANGUAGE_INVALID, &size, name);
            text += " sub-font=\"" + std::string(name) + "\"";
        }
        text += ">";
        for (const char* style : {"normal", "italic"})
            for (const char* weight : {"normal", "bold"})
                text += std::string("<font-triplet name=\"Cyberbit\" style=\"") + style + "\" weight=\"" +
                        weight + "\"/>";
        text += "</font>";
    }
    return text + "</fonts></renderer></renderers></fop>\n";
}

Status writeDocument(const std::string& target, std::u16string_view document) {
    Result<OutputFile> file = OutputFile::create(target);
    if (!file) return file.error();
    file->writeText(document, TextEncoding::Utf16LittleEndian);
    return file->close();
}

// Formatters say much; letters and pictures that aren't there matter.
std::string whatIsMissing(const std::string& said) {
    std::string missing;
    std::istringstream lines(said);
    for (std::string line; std::getline(lines, line);) {
        const bool matters = line.find("Glyph") != line.npos || line.find("Image") != line.npos;
        if (matters) missing.append(missing.empty() ? "" : "\n").append(line);
    }
    return missing;
}

// What the formatter missed, such as a letter or a picture, stands in the control's message.
Status formatPdf(RVInstance& instance, const std::string& target, bool printsToo) {
    const std::uint32_t id = instance.id;
    const std::u16string document = rvXslFo(instance, pictureAddress);
    if (!findInstance(id) || document.empty()) return Error{-1, fromUtf8(noDocument)};
    const TemporaryFolder folder;
    if (folder.get().empty()) return Error{-1, u"There is no temporary folder."};
    const std::string source = (folder.get() / "document.fo").string(),
                      settingsFile = (folder.get() / "fop.xml").string(),
                      pages = (folder.get() / "pages.pdf").string();
    if (Status written = writeDocument(source, document); !written) return written;
    Result<OutputFile> fonts = OutputFile::create(settingsFile);
    if (!fonts) return fonts.error();
    fonts->write(configuration(document));
    if (Status written = fonts->close(); !written) return written;

    const std::string program = toUtf8(settings().text(u"Row Vane", u"Formatter", u"fop"));
    Result<std::string> said = runProgram(program, {"-q", "-c", settingsFile, "-fo", source, "-pdf", pages});
    if (!said)
        return Error{-1, said.error().text +
                             u"\nThe settings name the formatter: section \"Row Vane\", \"Formatter\"."};
    if (!environmentSwitch("QF_FOP_SUPPRESSLOG")) instance.messageText = fromUtf8(whatIsMissing(*said));
    if (printsToo) {
        RVPrinter printer(instance);
        if (printer.GetPrinterDC() && printer.name().port.find(u'/') != std::u16string::npos)
            if (Status printed = copyFile(pages, toUtf8(printer.name().port)); !printed) return printed;
    }
    return copyFile(pages, target);
}

}  // namespace

Status saveXslFo(RVInstance& instance, const std::string& target) {
    const std::u16string document = rvXslFo(instance);
    if (document.empty()) return Error{-1, fromUtf8(noDocument)};
    return writeDocument(target, document);
}

Status savePdf(RVInstance& instance, const std::string& target) {
    const RVPDFExport* pdf = pdfSettings(instance);
    const bool isFormatted = pdf && const_cast<RVPDFExport*>(pdf)->list().Method() == 1;
    if (isFormatted) return formatPdf(instance, target, rvSettingIsOn(instance, pdf->xslFopPrint, false));
    return printPdf(instance, target, pdf && rvSettingIsOn(instance, pdf->distillCustomPostScript, false));
}

}  // namespace rowvane
