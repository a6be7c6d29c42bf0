#include "saveas/save_pdf.h"

#include <hb-ot.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <memory>
#include <sstream>
#include <vector>

#include "core/attributes/settings_of.h"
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
#include "platform/temporary_folder.h"
#include "platform/text/code_page.h"
#include "platform/text/text.h"
#include "platform/window/user_interface.h"
#include "saveas/report_page.h"
#include "xml/export_settings.h"
#include "xml/web_settings.h"

namespace rowvane {

namespace {

using std::filesystem::path;

constexpr char noDocument[] = "This report can't be written as XSL-FO.";

Status copyFile(const std::string& from, const std::string& to) {
    Result<std::string> content = readFile(from);
    if (!content) return content.error();
    Result<OutputFile> file = OutputFile::create(to);
    if (!file) return file.error();
    file->write(*content);
    return file->close();
}

Status printPdf(RVInstance& instance, const std::string& target, bool ownPrinter) {
    RVPrinter chosen(instance);
    std::optional<PrinterName> name = shrGetDefaultPrinter();
    if (ownPrinter && chosen.GetPrinterDC()) name = chosen.name();
    if (!name) return Error{-1, u"There is no printer."};
    name->port = fromUtf8(target);
    name->isPdfFile = true;
    return printReport(instance, {.name = std::move(name)});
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

// Stands in the document for fonts with letters that the families known to every formatter lack.
constexpr std::u16string_view otherFamily = u"font-family=\"Cyberbit";

// The font files with these letters, first the one with the most of them.
std::vector<const Typeface*> otherFonts(std::u16string_view document) {
    constexpr int western = 1252;
    const std::shared_ptr<const RealFont> font = shrFontCreate({.height = -12, .face = u"Arial"});
    std::map<const Typeface*, int> letters;
    for (std::size_t at = 0; at < document.size();) {
        const Character next = characterAt(document, at);
        if (next.code > 0x7F && !CodePage::of(western).encode(document.substr(at, next.length)))
            ++letters[font->fallbackFor(next.code).typeface()];
        at += next.length;
    }
    letters.erase(nullptr);
    std::vector<const Typeface*> fonts;
    for (const auto& [typeface, count] : letters) fonts.push_back(typeface);
    std::ranges::sort(fonts, [&](auto* one, auto* other) { return letters[one] > letters[other]; });
    return fonts;
}

std::string otherName(std::size_t number) {
    return number == 0 ? "Cyberbit" : "Cyberbit" + std::to_string(number + 1);
}

// The formatter takes the first font of a list that has the letters of a word.
void nameAll(std::u16string& document, std::size_t fonts) {
    std::string more;
    for (std::size_t number = 1; number < fonts; ++number) more += "," + otherName(number);
    const std::u16string rest = fromUtf8(more);
    if (rest.empty()) return;
    for (std::size_t at = 0; (at = document.find(otherFamily, at)) != document.npos; at += rest.size())
        document.insert(at += otherFamily.size(), rest);
}

std::string configuration(const std::vector<const Typeface*>& fonts) {
    std::string text =
        "<?xml version=\"1.0\"?>\n<fop version=\"1.0\"><renderers><renderer mime=\"application/pdf\"><fonts>";
    for (std::size_t number = 0; number < fonts.size(); ++number) {
        const Typeface& typeface = *fonts[number];
        text += "<font embed-url=\"" + toUtf8(fileAddress(typeface.file().path)) + "\"";
        if (typeface.file().path.ends_with(".ttc")) {
            char name[128] = {};
            unsigned size = sizeof name;
            hb_ot_name_get_utf8(typeface.face(), HB_OT_NAME_ID_FULL_NAME, HB_LANGUAGE_INVALID, &size, name);
            text += " sub-font=\"" + std::string(name) + "\"";
        }
        text += ">";
        for (const char* style : {"normal", "italic"})
            for (const char* weight : {"normal", "bold"})
                text += "<font-triplet name=\"" + otherName(number) + "\" style=\"" + style + "\" weight=\"" +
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

// To where a print job of the report would go.
Status sendToPrinter(RVInstance& instance, const std::string& pages) {
    RVPrinter chosen(instance);
    const std::unique_ptr<Printer> printer = chosen.GetPrinterDC();
    if (!printer) return Error{-1, u"There is no such printer."};
    const std::u16string title = documentTitle(instance);
    if (chosen.isOfDesktop()) return printOnDesktop(chosen.name().device, pages, title);
    return copyFile(pages, printer->fileFor(title));
}

// What the formatter missed, such as a letter or a picture, stands in the control's message.
Status formatPdf(RVInstance& instance, const std::string& target, bool printsToo) {
    const std::uint32_t id = instance.id;
    std::u16string document = rvXslFo(instance, pictureAddress);
    if (!findInstance(id) || document.empty()) return Error{-1, fromUtf8(noDocument)};
    const TemporaryFolder folder;
    if (folder.path().empty()) return Error{-1, u"There is no temporary folder."};
    const std::string source = (folder.path() / "document.fo").string(),
                      settingsFile = (folder.path() / "fop.xml").string(),
                      pages = (folder.path() / "pages.pdf").string();
    const std::vector<const Typeface*> fonts = otherFonts(document);
    nameAll(document, fonts.size());
    if (Status written = writeDocument(source, document); !written) return written;
    Result<OutputFile> names = OutputFile::create(settingsFile);
    if (!names) return names.error();
    names->write(configuration(fonts));
    if (Status written = names->close(); !written) return written;

    const std::string program = toUtf8(settings().text(u"Row Vane", u"Formatter", u"fop"));
    Result<std::string> said = runProgram(program, {"-q", "-c", settingsFile, "-fo", source, "-pdf", pages});
    if (!said)
        return Error{-1, said.error().text +
                             u"\nThe settings name the formatter: section \"Row Vane\", \"Formatter\"."};
    if (!environmentSwitch("QF_FOP_SUPPRESSLOG")) instance.messageText = fromUtf8(whatIsMissing(*said));
    if (printsToo)
        if (Status printed = sendToPrinter(instance, pages); !printed) return printed;
    return copyFile(pages, target);
}

}  // namespace

Status saveXslFo(RVInstance& instance, const std::string& target) {
    const std::u16string document = rvXslFo(instance);
    if (document.empty()) return Error{-1, fromUtf8(noDocument)};
    return writeDocument(target, document);
}

Status savePdf(RVInstance& instance, const std::string& target) {
    RVPDFExport* pdf = settingsOf<RVPDFExport>(instance);
    const bool isFormatted = pdf && pdf->list().Method() == 1;
    if (isFormatted) return formatPdf(instance, target, rvSettingIsOn(instance, pdf->xslFopPrint, false));
    return printPdf(instance, target, pdf && rvSettingIsOn(instance, pdf->distillCustomPostScript, false));
}

}  // namespace rowvane
