// Measures writing short text cells to a PDF file. For comparison, the same glyphs are written with cairo
// alone.

#include <benchmark/benchmark.h>
#include <cairo-pdf.h>

#include <filesystem>
#include <string>
#include <vector>

#include "platform/draw/measuring_canvas.h"
#include "platform/draw/picture.h"
#include "platform/draw/text_layout.h"
#include "platform/print/printer.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Gives 400,000 cells on 1,000 pages. The number of rows must be a multiple of rowsPerPage,
// because a page is ended only after its last row.
constexpr int rowCount = 50'000;
constexpr int columnCount = 8;
constexpr int rowsPerPage = 50;
// Eight cells are 4,720 units wide and fifty are 6,000 high. At the scale of 0.12 used with cairo
// below, that is 566.4 by 720 points, which fits on the page of 612 by 792.
constexpr int cellWidth = 590;
constexpr int cellHeight = 120;

// The texts are stored row by row, so the benchmarks can walk through them with one iterator. Even
// columns hold a text such as "Item 2", and odd columns a number: row 2, column 1 gives 2 * 37 +
// 54321, so "54395.50".
const std::vector<std::u16string>& cells() {
    static const std::vector<std::u16string> texts = [] {
        std::vector<std::u16string> made;
        for (int row = 0; row < rowCount; ++row)
            for (int column = 0; column < columnCount; ++column)
                made.push_back(fromUtf8(column % 2 ? std::to_string(row * 37 + column * 54321 % 99999) + ".50"
                                                   : "Item " + std::to_string(row)));
        return made;
    }();
    return texts;
}

// The styles below keep a pointer to this font, so it has to outlive the call, unlike the local
// description.
const RealFont& cellFont() {
    Font font;
    font.face = u"Arial";
    font.height = -83;
    return *shrFontCreate(font);
}

std::string target() {
    return (std::filesystem::temp_directory_path() / "rowvane-bench.pdf").string();
}

void printCells(benchmark::State& state) {
    // Builds the texts before the timed loop, so the first iteration doesn't pay for them.
    cells();
    PrinterName name = *shrGetDefaultPrinter();
    // The port of the printer is the path of the file to write.
    name.port = fromUtf8(target());
    const TextStyle style{.font = &cellFont()};
    for (auto _ : state) {
        auto job = CreateDCW(name);
        // Collects the results of the whole job. After a failure, && skips the remaining calls
        // that start or end pages, and the error is reported once at the end.
        bool good = bool(job->StartDocW(u"Cells"));
        auto text = cells().begin();
        for (int row = 0; row < rowCount; ++row) {
            // Rows 0, 50, 100 and so on start a page, and rows 49, 99 and so on end it. The top is
            // counted within the page, so row 73 is at 23 * 120 = 2760.
            if (row % rowsPerPage == 0) good = good && job->StartPage();
            const int top = row % rowsPerPage * cellHeight;
            for (int column = 0; column < columnCount; ++column) {
                Rect place{column * cellWidth, top, (column + 1) * cellWidth, top + cellHeight};
                shrDrawText(job->canvas(), style, *text++, place, DT_NOPREFIX);
            }
            if (row % rowsPerPage == rowsPerPage - 1) good = good && job->EndPage();
        }
        if (!good || !job->EndDoc()) state.SkipWithError("the document can't be written");
    }
    std::filesystem::remove(target());
}
BENCHMARK(printCells)->Unit(benchmark::kMillisecond);

void printCellsWithCairoAlone(benchmark::State& state) {
    cells();
    std::vector<cairo_glyph_t> glyphs;
    for (auto _ : state) {
        cairo_surface_t* surface = cairo_pdf_surface_create(target().c_str(), 612, 792);
        cairo_t* context = cairo_create(surface);
        // A unit is 0.12 points, so 600 units make an inch. This lets cairo use the same cell
        // sizes as printCells.
        cairo_scale(context, 0.12, 0.12);
        cairo_set_scaled_font(context, cellFont().cairoFont());
        auto text = cells().begin();
        for (int row = 0; row < rowCount; ++row) {
            for (int column = 0; column < columnCount; ++column) {
                glyphs.clear();
                double x = column * cellWidth + 150;
                for (char16_t unit : *text++) {
                    // Takes one glyph for each UTF-16 unit and moves on by its advance. That is
                    // enough here because the texts are plain ASCII, and it leaves out all work
                    // for layout.
                    const CharGlyph& glyph = cellFont().glyph(unit);
                    glyphs.push_back({glyph.index, x, row % rowsPerPage * cellHeight + 225.0});
                    x += glyph.advance;
                }
                cairo_show_glyphs(context, glyphs.data(), static_cast<int>(glyphs.size()));
            }
            if (row % rowsPerPage == rowsPerPage - 1) cairo_show_page(context);
        }
        // The surface writes the rest of the file when its last reference goes. The context holds
        // one too, so both are released within the timed iteration.
        cairo_destroy(context);
        cairo_surface_destroy(surface);
    }
    std::filesystem::remove(target());
}
BENCHMARK(printCellsWithCairoAlone)->Unit(benchmark::kMillisecond);

// Prints pages of fifty lines, optionally with a large picture on each page.
void printPages(benchmark::State& state, bool hasLogo) {
    constexpr int pageCount = 2000, lines = 50;
    Image logo{2400, 1600, {}};
    // Fills a pattern of 8 by 8 tiles of 300 by 200 pixels. Tiles with an odd sum of column and
    // row are white, and the others get a value that grows with x. Pixel (300, 0) is white, and
    // pixel (600, 0) gets 30 << 8.
    for (int y = 0; y < logo.height; ++y)
        for (int x = 0; x < logo.width; ++x)
            logo.pixels.push_back(pixelOf((x / 300 + y / 200) % 2 ? 0xFFFFFFu : std::uint32_t(x / 20) << 8));
    Picture picture({{std::move(logo)}}, {600, 400});
    const TextStyle style{.font = &cellFont()};
    for (auto _ : state) {
        PrinterName name = *shrGetDefaultPrinter();
        name.port = fromUtf8(target());
        auto job = CreateDCW(name);
        bool good = bool(job->StartDocW(u"Pages"));
        auto text = cells().begin();
        // Uses 2,000 * 50 = 100,000 of the 400,000 texts, so the iterator stays within them. More
        // pages or lines need enough cells.
        for (int page = 0; page < pageCount; ++page) {
            good = good && job->StartPage();
            if (hasLogo) shrPictureDraw(job->canvas(), picture, {0, 0});
            for (int line = 0; line < lines; ++line) {
                // The lines start at 600, to the right of the picture, which is drawn at the left
                // edge with a width of 600.
                Rect place{600, line * cellHeight, 600 + cellWidth, (line + 1) * cellHeight};
                shrDrawText(job->canvas(), style, *text++, place, DT_NOPREFIX);
            }
            good = good && job->EndPage();
        }
        if (!good || !job->EndDoc()) state.SkipWithError("the document can't be written");
    }
    std::filesystem::remove(target());
}
BENCHMARK_CAPTURE(printPages, plain, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(printPages, logo, true)->Unit(benchmark::kMillisecond)->UseRealTime();

void printPicture(benchmark::State& state) {
    const TextStyle style{.font = &cellFont()};
    // The path ends in ".png", but the job is made with the same calls as for a PDF file. It has
    // one page with 400 cells.
    const std::string file = target() + ".png";
    for (auto _ : state) {
        PrinterName name = *shrGetDefaultPrinter();
        name.port = fromUtf8(file);
        auto job = CreateDCW(name);
        bool good = job->StartDocW(u"Page") && job->StartPage();
        auto text = cells().begin();
        for (int row = 0; row < rowsPerPage; ++row) {
            for (int column = 0; column < columnCount; ++column) {
                Rect place{column * cellWidth, row * cellHeight, (column + 1) * cellWidth,
                           (row + 1) * cellHeight};
                shrDrawText(job->canvas(), style, *text++, place, DT_NOPREFIX);
            }
        }
        if (!good || !job->EndPage() || !job->EndDoc()) state.SkipWithError("the page can't be written");
    }
    std::filesystem::remove(file);
}
BENCHMARK(printPicture)->Unit(benchmark::kMillisecond)->UseRealTime();

// The end is added once after at least 200,000 characters. In the accent case it is an e followed
// by a combining accent, two units that form one character. The difference between the cases shows
// what such an end costs for the whole text.
void drawLongText(benchmark::State& state, std::u16string_view end) {
    std::u16string text;
    while (text.size() < 200'000) text += u"A remark of some length that has to be broken into lines here. ";
    text += end;
    const TextStyle style{.font = &cellFont()};
    MeasuringCanvas canvas(FontSource::Installed);
    for (auto _ : state) {
        // The height of 1 << 26 units leaves room for all the lines, so only the width limits the
        // text.
        Rect place{0, 0, 4000, 1 << 26};
        shrDrawText(canvas, style, text, place, DT_WORDBREAK | DT_NOPREFIX);
    }
}
BENCHMARK_CAPTURE(drawLongText, plain, u"")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(drawLongText, accent, u"e\u0301")->Unit(benchmark::kMillisecond);

// Measures the same text with the same style and width each time, so the result is the cost of a
// repeated measurement, not of a first one.
void measureTextSeenBefore(benchmark::State& state, std::u16string_view text) {
    const TextStyle style{.font = &cellFont()};
    for (auto _ : state) benchmark::DoNotOptimize(measureText(style, text, 2000, DT_WORDBREAK));
}
BENCHMARK_CAPTURE(measureTextSeenBefore, number, u"1,234.50");
BENCHMARK_CAPTURE(measureTextSeenBefore, sentence,
                  u"A remark of some length that has to be broken into lines here");
// Arabic runs from right to left and its letters change shape when joined, so its glyphs can't be
// chosen one character at a time.
BENCHMARK_CAPTURE(measureTextSeenBefore, arabic, u"السلام عليكم ورحمة الله وبركاته");

}  // namespace

}  // namespace rowvane
