#include "printing.h"

#include <gtk/gtkunixprint.h>

#include <map>
#include <string>

#include "front.h"
#include "text.h"

namespace {

// What people chose last, also for the way to the printer: trays, sides and whatever else it has.
struct Choice {
    GtkPrintSettings* settings = gtk_print_settings_new();
    GtkPageSetup* page = gtk_page_setup_new();
};
Choice& lastChoice() {
    static thread_local Choice choice;
    return choice;
}

// Null for none. Asking the desktop may take a second, so what it said once holds.
GtkPrinter* findPrinter(const std::string& name) {
    static thread_local std::map<std::string, GtkPrinter*> known;
    if (const auto found = known.find(name); found != known.end()) return found->second;
    struct Search {
        const std::string& name;
        GtkPrinter* found = nullptr;
    } search{name};
    const auto look = +[](GtkPrinter* printer, gpointer data) -> gboolean {
        auto& search = *static_cast<Search*>(data);
        if (search.name != gtk_printer_get_name(printer)) return FALSE;
        search.found = GTK_PRINTER(g_object_ref(printer));
        return TRUE;
    };
    gtk_enumerate_printers(look, &search, nullptr, TRUE);
    return known[name] = search.found;
}

struct Paper {
    const char* name;
    std::int32_t code;
};
constexpr Paper papers[] = {{GTK_PAPER_NAME_LETTER, 1},    {GTK_PAPER_NAME_LEGAL, 5},
                            {GTK_PAPER_NAME_EXECUTIVE, 7}, {GTK_PAPER_NAME_A3, 8},
                            {GTK_PAPER_NAME_A4, 9},        {GTK_PAPER_NAME_A5, 11},
                            {GTK_PAPER_NAME_B5, 13}};

void showPaper(GtkPageSetup* page, const RVPrintQuestion& question) {
    constexpr std::int32_t landscape = 1;
    gtk_page_setup_set_orientation(page, question.orientation == landscape ? GTK_PAGE_ORIENTATION_LANDSCAPE
                                                                           : GTK_PAGE_ORIENTATION_PORTRAIT);
    for (const Paper& paper : papers) {
        if (paper.code != question.paperSize) continue;
        GtkPaperSize* size = gtk_paper_size_new(paper.name);
        gtk_page_setup_set_paper_size_and_default_margins(page, size);
        gtk_paper_size_free(size);
    }
}

// What people left as it was stays as the report has it.
void takePaper(GtkPageSetup* before, GtkPageSetup* now, RVPrintQuestion& question) {
    constexpr std::int32_t landscape = 1, upright = 2;
    const GtkPageOrientation orientation = gtk_page_setup_get_orientation(now);
    if (orientation != gtk_page_setup_get_orientation(before)) {
        const bool isAcross = orientation == GTK_PAGE_ORIENTATION_LANDSCAPE ||
                              orientation == GTK_PAGE_ORIENTATION_REVERSE_LANDSCAPE;
        question.orientation = isAcross ? landscape : upright;
    }
    const GtkPaperSize* size = gtk_page_setup_get_paper_size(now);
    if (g_strcmp0(gtk_paper_size_get_name(const_cast<GtkPaperSize*>(size)),
                  gtk_paper_size_get_name(gtk_page_setup_get_paper_size(before))) == 0)
        return;
    for (const Paper& paper : papers)
        if (g_strcmp0(gtk_paper_size_get_name(const_cast<GtkPaperSize*>(size)), paper.name) == 0)
            question.paperSize = paper.code;
}

// "2,5,8-10"
std::string pagesOf(GtkPrintSettings* settings) {
    gint count = 0;
    GtkPageRange* ranges = gtk_print_settings_get_page_ranges(settings, &count);
    std::string pages;
    for (gint i = 0; i < count; ++i) {
        if (i > 0) pages += ',';
        pages += std::to_string(ranges[i].start + 1);
        if (ranges[i].end != ranges[i].start) pages += '-' + std::to_string(ranges[i].end + 1);
    }
    g_free(ranges);
    return pages;
}

}  // namespace

std::int32_t setUpPrint(const Front& front, RVPrintQuestion& question) {
    static thread_local std::u16string printer, pages;
    GtkWindow* owner = front.askingWindow(question.owner);
    GtkWidget* widget = gtk_print_unix_dialog_new("Print", owner);
    GtkPrintUnixDialog* dialog = GTK_PRINT_UNIX_DIALOG(widget);
    // The library makes copies and chooses pages; printers get the finished sheets.
    gtk_print_unix_dialog_set_manual_capabilities(
        dialog, static_cast<GtkPrintCapabilities>(GTK_PRINT_CAPABILITY_COPIES | GTK_PRINT_CAPABILITY_COLLATE |
                                                  GTK_PRINT_CAPABILITY_GENERATE_PDF));
    if (question.currentPage > 0) gtk_print_unix_dialog_set_current_page(dialog, question.currentPage - 1);
    gtk_print_unix_dialog_set_embed_page_setup(dialog, TRUE);  // paper and orientation
    GtkPrintSettings* settings = gtk_print_settings_copy(lastChoice().settings);
    gtk_print_settings_set_n_copies(settings, MAX(question.copies, 1));
    gtk_print_settings_set_collate(settings, question.collate != 0);
    gtk_print_settings_set_print_pages(settings, GTK_PRINT_PAGES_ALL);
    if (question.printer && *question.printer)
        gtk_print_settings_set_printer(settings, toUtf8(question.printer).c_str());
    if (owner)  // names the file when they print to one
        gtk_print_settings_set(settings, GTK_PRINT_SETTINGS_OUTPUT_BASENAME, gtk_window_get_title(owner));
    GtkPageSetup* page = gtk_page_setup_new();
    showPaper(page, question);
    gtk_print_unix_dialog_set_settings(dialog, settings);
    gtk_print_unix_dialog_set_page_setup(dialog, page);
    g_object_unref(settings);

    GtkPrinter* chosen = nullptr;
    if (gtk_dialog_run(GTK_DIALOG(widget)) == GTK_RESPONSE_OK)
        chosen = gtk_print_unix_dialog_get_selected_printer(dialog);
    if (chosen) {
        Choice& choice = lastChoice();
        g_object_unref(choice.settings);
        g_object_unref(choice.page);
        choice.settings = gtk_print_unix_dialog_get_settings(dialog);
        choice.page = gtk_page_setup_copy(gtk_print_unix_dialog_get_page_setup(dialog));
        printer = toUtf16(gtk_printer_get_name(chosen));
        question.printer = printer.c_str();
        question.copies = gtk_print_settings_get_n_copies(choice.settings);
        question.collate = gtk_print_settings_get_collate(choice.settings);
        const GtkPrintPages range = gtk_print_settings_get_print_pages(choice.settings);
        const bool isCurrent = range == GTK_PRINT_PAGES_CURRENT;
        pages =
            toUtf16((isCurrent ? std::to_string(question.currentPage) : pagesOf(choice.settings)).c_str());
        question.range = isCurrent || range == GTK_PRINT_PAGES_RANGES ? 2 : 1;
        question.pages = pages.c_str();
        takePaper(page, choice.page, question);
    }
    g_object_unref(page);
    gtk_widget_destroy(widget);
    return chosen != nullptr;
}

const char16_t* choosePrinter(const Front& front, RVHandle owner, const char16_t* current) {
    RVPrintQuestion question{};
    question.owner = owner;
    question.printer = current;
    question.copies = 1;
    return setUpPrint(front, question) ? question.printer : nullptr;
}

std::int32_t hasPrinter(const char16_t* name) {
    return findPrinter(toUtf8(name)) != nullptr;
}

std::int32_t printFile(const char16_t* name, const char* path, const char16_t* title) {
    GtkPrinter* printer = findPrinter(toUtf8(name));
    if (!printer) return 0;
    GtkPrintSettings* settings = gtk_print_settings_copy(lastChoice().settings);
    gtk_print_settings_set_n_copies(settings, 1);
    gtk_print_settings_set_print_pages(settings, GTK_PRINT_PAGES_ALL);
    GtkPrintJob* job = gtk_print_job_new(toUtf8(title).c_str(), printer, settings, lastChoice().page);
    g_object_unref(settings);
    struct Outcome {
        bool isDone = false, isTaken = false;
    } outcome;
    const auto done = +[](GtkPrintJob*, gpointer data, const GError* error) {
        *static_cast<Outcome*>(data) = {true, error == nullptr};
    };
    if (gtk_print_job_set_source_file(job, path, nullptr)) {
        gtk_print_job_send(job, done, &outcome, nullptr);
        while (!outcome.isDone) gtk_main_iteration();
    }
    g_object_unref(job);
    return outcome.isTaken;
}
