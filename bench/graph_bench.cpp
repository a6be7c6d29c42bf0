// Measures graphs: twelve lines of 500 points, compared with drawing them in cairo; picture files, compared
// with gnuplot; a graph of a million rows; and a graph with a value for each second of a day.

#include <benchmark/benchmark.h>
#include <cairo.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "graph/draw/graph_painter.h"
#include "graph/report_graph.h"
#include "layout/control_setup.h"
#include "objects/graph_gob.h"
#include "platform/draw/image_formats.h"
#include "platform/draw/raster_canvas.h"
#include "platform/text/text.h"
#include "tests/support/compile_report.h"

namespace rowvane {

namespace {

// The gnuplot script below repeats this size as text, so both must change together.
constexpr Size screen{800, 600};
constexpr int lines = 12, points = 500;

// Each line lies 30 above the one before, with a wave of 20 up and down and a jagged part from 0
// to 10. The product is taken before the remainder: point 1 adds 37 % 11 = 4. For the twelve lines
// the values stay between 80 and 460, within the scale of 500 that cairoLines uses.
double valueAt(int line, int point) {
    return 100 + 30 * line + 20 * std::sin(point * 0.07 + line) + point * 37 % 11;
}

BGRGraph twelveLines() {
    BGRGraph graph(screen.width, screen.height);
    graph.setType(BGRGraphType::Line);
    // Keeps the categories in the order of insertion. They are texts, and sorted as texts "10"
    // would come before "2".
    graph.setCategorySort(BGRSortMode::Unsorted);
    for (int line = 0; line < lines; ++line) {
        const int series = graph.createSeries(fromUtf8("Line " + std::to_string(line + 10)));
        for (int point = 0; point < points; ++point)
            graph.insertPoint(series, 0, BGRValue(fromUtf8(std::to_string(point))),
                              BGRValue(valueAt(line, point)));
    }
    return graph;
}

void paintLines(benchmark::State& state) {
    BGRGraph graph = twelveLines();
    for (auto _ : state) {
        RasterCanvas canvas(screen);
        // paint() prepares the drawing and its layout, and draw() puts it on the canvas. Both are
        // timed, and so is creating the canvas.
        GraphPainter(graph, canvas).paint().draw(canvas);
        benchmark::DoNotOptimize(canvas.image().pixels.data());
    }
}
BENCHMARK(paintLines)->Unit(benchmark::kMillisecond);

// Draws the same lines with the same joins, and the same number of texts, for comparison.
void cairoLines(benchmark::State& state) {
    BGRGraph graph = twelveLines();
    const RasterCanvas device(screen);
    // Takes the plot area from the painter's own layout, so cairo draws its lines in a region of
    // the same size and place as paintLines does. This happens once, before the timed loop.
    const BGRLayout layout = GraphPainter(graph, device).paint().layout;
    const BGRLayout::Region& plot = layout[BGRLayoutRegion::Plot];
    for (auto _ : state) {
        cairo_surface_t* surface =
            cairo_image_surface_create(CAIRO_FORMAT_RGB24, screen.width, screen.height);
        cairo_t* cairo = cairo_create(surface);
        cairo_set_source_rgb(cairo, 1, 1, 1);
        cairo_paint(cairo);
        cairo_set_line_width(cairo, 2);
        cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
        cairo_set_line_cap(cairo, CAIRO_LINE_CAP_ROUND);
        for (int line = 0; line < lines; ++line) {
            cairo_set_source_rgb(cairo, line / 12.0, 0, 1 - line / 12.0);
            for (int point = 0; point < points; ++point)
                cairo_line_to(cairo, plot.x + point * plot.width / (points - 1.0),
                              plot.bottom() - valueAt(line, point) / 500 * plot.height);
            cairo_stroke(cairo);
        }
        cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
        cairo_set_font_size(cairo, 25);
        // Writes thirty numbers from 0 to 493. The last one starts at 725, still within the width
        // of 800.
        for (int text = 0; text < 30; ++text) {
            cairo_move_to(cairo, text * 25, 550);
            cairo_show_text(cairo, std::to_string(text * 17).c_str());
        }
        cairo_destroy(cairo);
        cairo_surface_destroy(surface);
    }
}
BENCHMARK(cairoLines)->Unit(benchmark::kMillisecond);

BGRGraph fiveTimesThreeColumns() {
    BGRGraph graph(screen.width, screen.height);
    graph.setTestData();
    return graph;
}

// The gnuplot benchmark appends endings to this path for its data and its script, so the three
// files lie side by side.
std::string pictureFile() {
    return std::filesystem::temp_directory_path() / "graph_bench.png";
}

void savePng(benchmark::State& state, BGRGraph graph) {
    for (auto _ : state) {
        RasterCanvas canvas(screen);
        GraphPainter(graph, canvas).paint().draw(canvas);
        // The stream is a temporary object, so the file is written out and closed at the end of
        // this statement. Encoding and writing are both part of the timed iteration.
        std::ofstream(pictureFile(), std::ios::binary) << *encodePng(canvas.image(), 96);
    }
    std::filesystem::remove(pictureFile());
}
// Here lines is only the name of the case, not the constant above. The graph is built each time
// the library calls the function, but before the timed loop starts.
BENCHMARK_CAPTURE(savePng, lines, twelveLines())->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(savePng, columns, fiveTimesThreeColumns())->Unit(benchmark::kMillisecond);

// Creates the same picture with gnuplot, for comparison. Its output is antialiased, too.
void gnuplot(benchmark::State& state, BGRGraph graph, const std::string& plot) {
    const std::string data = pictureFile() + ".txt", script = pictureFile() + ".gp";
    {
        // The block around the two streams closes them before the loop, so gnuplot finds complete
        // files.
        std::ofstream rows(data);
        // Writes one row for each category: its text, then one value for each series. Categories,
        // series and points count from 1. For the twelve lines this gives 500 rows with 13
        // columns.
        for (int point = 1; point <= graph.categoryCount(); ++point, rows << '\n') {
            rows << toUtf8(*graph.categories().at(point)->text());
            for (int series = 1; series <= graph.seriesCount(); ++series)
                rows << ' ' << *graph.series(series)->point(point)->value.number();
        }
        std::ofstream commands(script);
        commands << "set terminal pngcairo size 800,600\nset style fill solid\n";
        // Column 1 holds the category, so the series are in the columns from 2 to seriesCount() +
        // 1. For twelve series, the loop of the script is [i=2:13].
        commands << "set output '" << pictureFile() << "'\nplot for [i=2:" << graph.seriesCount() + 1 << "] '"
                 << data << "' using " << plot << " title 'Series '.i\n";
    }
    for (auto _ : state)
        if (std::system(("gnuplot '" + script + "'").c_str()) != 0) state.SkipWithError("gnuplot fails");
    // An error above doesn't return from the function, so the files are removed in that case too.
    for (const std::string& file : {data, script, pictureFile()}) std::filesystem::remove(file);
}
// The first column is the x value here. gnuplot works in a process of its own, whose processor
// time isn't counted for this program, so the elapsed time is used.
BENCHMARK_CAPTURE(gnuplot, lines, twelveLines(), "1:i with lines")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
// The first column only labels the groups of columns here, and their positions follow from the
// order of the rows.
BENCHMARK_CAPTURE(gnuplot, columns, fiveTimesThreeColumns(), "i:xtic(1) with histogram")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void graphOfManyRows(benchmark::State& state) {
    auto report = compileReport(uR"=(
        release 9; rowvane(units=1) detail(height=20) summary(height=300)
        table(column=(type=number name=month dbname="m")
            column=(type=char(10) name=shop dbname="s")
            column=(type=number name=amount dbname="a"))
        graph(band=summary x="0" y="0" height="300" width="500" graphtype="12" series="shop" category="month"
            values="sum(amount for graph)" category.sort="1" name=g))=");
    RowSet& rows = report->table->rows();
    for (int i = 0; i < 1'000'000; ++i) {
        RVRowRecord* row = rows.newRow();
        // The month and the shop both follow from the row number and repeat together after 60
        // rows. So 60 pairs of shop and month occur, two months for each of the 30 shops, and each
        // sum adds over 16,000 rows. Row 1, for example, has month 7, shop 13 and amount 1.
        rows.storeValue(*row, 1, double(i * 7 % 12));
        const std::u16string shop = fromUtf8("shop " + std::to_string(i * 13 % 30));
        rows.storeValue(*row, 2, std::u16string_view(shop));
        rows.storeValue(*row, 3, double(i % 1000));
        rows.primary.push_back(row);
    }
    setUpDataStore(*report);
    auto& gob = static_cast<RVGraphGob&>(*report->findObject(u"g"));
    for (auto _ : state) {
        // Drops the graph of the previous iteration, so that graphOf makes it from the rows again.
        gob.made.reset();
        benchmark::DoNotOptimize(graphOf(*report, gob, {500, 300}).graph.seriesCount());
    }
}
BENCHMARK(graphOfManyRows)->Unit(benchmark::kMillisecond);

// Draws a value for each second of a day. In a line graph, each second is a category. A scatter graph has
// none.
void graphOfSeconds(benchmark::State& state, int type) {
    // The raw string stops inside the graphtype attribute. The number follows, and the last
    // literal closes the quote and the parenthesis, so type 12 gives graphtype="12").
    auto report = compileReport(uR"=(
        release 9; rowvane(units=1) detail(height=20) summary(height=300)
        table(column=(type=datetime name=time dbname="t") column=(type=number name=amount dbname="a"))
        graph(band=summary x="0" y="0" height="300" width="500" category="time" values="amount" name=g
            graphtype=")=" + fromUtf8(std::to_string(type)) +
                                u"\")");
    RowSet& rows = report->table->rows();
    for (int second = 0; second < 86400; ++second) {
        RVRowRecord* row = rows.newRow();
        // Splits the second of the day into hours, minutes and seconds: 3661 becomes 1:01:01, and
        // the last one, 86399, becomes 23:59:59.
        rows.storeValue(*row, 1, shrDateTimeMake(2024, 3, 1, second / 3600, second / 60 % 60, second % 60));
        rows.storeValue(*row, 2, valueAt(1, second));
        rows.primary.push_back(row);
    }
    setUpDataStore(*report);
    auto& gob = static_cast<RVGraphGob&>(*report->findObject(u"g"));
    for (auto _ : state) {
        gob.made.reset();
        RasterCanvas canvas(screen);
        GraphPainter(graphOf(*report, gob, screen).graph, canvas).paint().draw(canvas);
        benchmark::DoNotOptimize(canvas.image().pixels.data());
    }
}
BENCHMARK_CAPTURE(graphOfSeconds, line, 12)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(graphOfSeconds, scatter, 14)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace rowvane
