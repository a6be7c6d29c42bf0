#include "saveas/save_pdf.h"

#include <filesystem>
#include <memory>
#include <sstream>

#include "core/attributes/settings_of.h"
#include "core/instance.h"
#include "layout/printer.h"
#include "paint/print_job.h"
#include "platform/files.h"
#include "platform/print/printer.h"
#include "platform/run_program.h"
#include "platform/settings.h"
#include "platform/temporary_folder.h"
#include "platform/text/text.h"
#include "platform/window/user_interface.h"
#include "saveas/formatter_fonts.h"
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

// Returns the address of a local picture. Other pictures are omitted, because the formatter would load them
// from the network.
std::u16string pictureAddress(std::u16string_view name) {
    const std::optional<std::string> found = shrFileFind(toUtf8(name));
    if (!found) return {};
    std::error_code error;
    const path file = std::filesystem::absolute(*found, error);
    return error ? std::u16string() : fileAddress(file.string());
}

Status writeDocument(const std::string& target, std::u16string_view document) {
    Result<OutputFile> file = OutputFile::create(target);
    if (!file) return file.error();
    file->writeText(document, TextEncoding::Utf16LittleEndian);
    return file->close();
}

// Returns the lines of a formatter's output that report missing characters and pictures.
std::string missingItems(const std::string& output) {
    std::string missing;
    std::istringstream lines(output);
    for (std::string line; std::getline(lines, line);) {
        const bool matters = line.find("Glyph") != line.npos || line.find("Image") != line.npos;
        if (matters) missing.append(missing.empty() ? "" : "\n").append(line);
    }
    return missing;
}

// Sends the pages to the printer of the report.
Status sendToPrinter(RVInstance& instance, const std::string& pages) {
    RVPrinter chosen(instance);
    const std::unique_ptr<Printer> printer = chosen.GetPrinterDC(PrinterLookup::Latest);
    if (!printer) return Error{-1, u"There is no such printer."};
    DesktopPrintJob job = chosen.desktopJob();
    job.path = pages;
    return chosen.isOfDesktop() ? printOnDesktop(job) : copyFile(pages, printer->fileFor(job.title));
}

// Creates the PDF file with the external formatter. Missing characters and pictures are reported in the
// message of the control.
Status formatPdf(RVInstance& instance, const std::string& target, bool printsToo) {
    std::u16string document = rvXslFo(instance, pictureAddress);
    if (document.empty()) return Error{-1, fromUtf8(noDocument)};
    const TemporaryFolder folder;
    if (folder.path().empty()) return Error{-1, u"There is no temporary folder."};
    const std::string source = (folder.path() / "document.fo").string(),
                      settingsFile = (folder.path() / "fop.xml").string(),
                      pages = (folder.path() / "pages.pdf").string();
    const std::string fonts = nameFormatterFonts(document);
    if (Status written = writeDocument(source, document); !written) return written;
    Result<OutputFile> names = OutputFile::create(settingsFile);
    if (!names) return names.error();
    names->write(fonts);
    if (Status written = names->close(); !written) return written;

    const std::string program = toUtf8(settings().text(u"Row Vane", u"Formatter", u"fop"));
    Result<std::string> output =
        runProgram(program, {"-q", "-c", settingsFile, "-fo", source, "-pdf", pages});
    if (!output)
        return Error{-1, output.error().text +
                             u"\nThe settings name the formatter: section \"Row Vane\", \"Formatter\"."};
    if (!environmentSwitch("QF_FOP_SUPPRESSLOG")) instance.messageText = fromUtf8(missingItems(*output));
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
