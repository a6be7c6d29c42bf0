#include "generated/page_parts.h"

#include <algorithm>
#include <regex>
#include <string>

#include "generated/heading_lines.h"
#include "generated/paper.h"
#include "generated/text_widths.h"

namespace {

constexpr double titleTop = 2, spaceAroundTitle = 10, spaceAboveFooter = 10;

// Returns the height of a line of text.
double lineHeight(const GeneratedReport& report, const std::string& object) {
    constexpr double pixelsPerPoint = 96 / 72.0, withSpace = 1.28;
    return -report.number(object + ".font.height") * pixelsPerPoint * withSpace;
}

const GeneratedObject* find(const std::vector<GeneratedObject>& objects, const char* added) {
    const auto found = std::ranges::find(objects, added, &GeneratedObject::added);
    return found == objects.end() ? nullptr : &*found;
}

void placeTitle(GeneratedReport& report, const std::vector<GeneratedObject>& objects, const std::string& like,
                double left) {
    // In a text object, a single "&" underlines the next character.
    static const std::regex single("(^|[^&])&(?!&)");
    const std::string text = std::regex_replace(report.specified("title"), single, "$1&&"),
                      band = report.titleBand(), name = report.nameOf(GeneratedObject::title);
    if (text.empty()) return;
    constexpr double height = 24, width = 640;
    const bool isAlone =
        std::ranges::none_of(objects, [&](const GeneratedObject& object) { return object.band == band; });
    if (isAlone)
        report.setDown("rowvane." + band + ".height", height + spaceAroundTitle);
    else
        report.lower(objects, band, 0, height + spaceAroundTitle);
    report.create("text",
                  {.name = name, .band = band, .x = left, .y = titleTop, .width = width, .height = height},
                  like, "alignment='0' text=" + text);
    report.set(name + ".font.height", "-14");
    report.set(name + ".font.weight", "700");
    report.set(name + ".color", "0");
}

void placeFooter(GeneratedReport& report, const std::string& like, double left) {
    const std::string name = report.nameOf(GeneratedObject::footer);
    constexpr double usualHeight = 13;
    const double height = like.empty() ? usualHeight : std::max(lineHeight(report, like), usualHeight);
    report.setDown("rowvane.footer.height", spaceAboveFooter + height + 3);
    // The columns of a grid are often too narrow for both parts, which would break within the page number.
    const std::string space = report.isGridLike() ? "~~n" : "    ";
    report.create(
        "compute",
        {.name = name, .band = "footer", .x = left, .y = spaceAboveFooter, .width = 300, .height = height},
        like,
        "alignment='0' expression=\"string(today(), '[shortdate]') + if(pagecount() > 1, '" + space +
            "Page ' + page() + ' of ' + pagecount(), '')\"");
    report.set(name + ".font.weight", "400");
    report.set(name + ".color", "8421504");
}

// The title is as wide as the table, or as the sheet if that has more room. In a grid, it ends shortly before
// the last line, which would be interrupted otherwise: printers round the widths of columns. A longer title
// gets more lines.
void fitTitle(GeneratedReport& report, const std::vector<GeneratedObject>& objects,
              const TextWidths& widths) {
    const GeneratedObject* title = find(objects, GeneratedObject::title);
    if (!title || report.isSetByUser(title->name + ".height")) return;
    constexpr double beforeLastLine = 4, uprightSheet = 640;
    double right = report.isGridLike() ? 0 : uprightSheet;
    for (const GeneratedObject& object : objects)
        if (object.band == "detail") right = std::max(right, object.x + object.width);
    if (report.isGridLike()) right -= beforeLastLine;
    const HeadingLines lines(report.textOf(*title), *title, widths);
    double room = report.isSetByUser(title->name + ".width") ? title->width : right - title->x;
    // Wide tables continue on other sheets, which would cut the title.
    const double sheet = Paper(report).mostRoom(), needed = lines.widthFor(lines.least());
    if (needed > sheet) room = std::min(room, sheet);
    // Otherwise, a window would be wider than its rows.
    if (!report.isGridLike()) room = std::min(room, needed);
    const double line = lineHeight(report, title->name),
                 height = std::max(line * lines.in(room), title->height);
    report.setAcross(title->name + ".width", room);
    report.setDown(title->name + ".height", height);
    report.lower(objects, title->band, title->y + title->height, height - title->height);
}

// In a grid, each object is as wide as its column. The footer is below the first column that is wide enough
// for the page number, or else below the widest one.
void fitFooter(GeneratedReport& report, const std::vector<GeneratedObject>& objects,
               const GeneratedObject& footer, const TextWidths& widths) {
    if (report.isSetByUser(footer.name + ".x")) return;
    constexpr double spaceInCell = 2;
    const HeadingLines lines("12/31/25\nPage 10 of 12", footer, widths);
    const GeneratedObject* best = nullptr;
    for (const GeneratedObject& object : objects) {
        if (!object.isOfRow()) continue;
        const bool isWideEnough = object.width - spaceInCell >= lines.widthFor(2);
        if (!best || isWideEnough || object.width > best->width) best = &object;
        if (isWideEnough) break;
    }
    if (!best) return;
    const double height = lines.in(best->width - spaceInCell) * lineHeight(report, footer.name),
                 more = std::max(height - footer.height, 0.0);
    report.setAcross(footer.name + ".x", best->x);
    report.setDown(footer.name + ".height", footer.height + more);
    report.setDown("rowvane.footer.height", report.down("rowvane.footer.height") + more);
    // A grid only assigns its objects to columns again when an object is created.
    report.add("create text(band=footer name=created_ x='0' y='0' width='0' height='0' text='')");
    report.change();
    report.add("destroy created_");
}

void removeFooter(GeneratedReport& report) {
    const std::vector<GeneratedObject> objects = report.objects();
    const GeneratedObject* footer = find(objects, GeneratedObject::footer);
    if (!footer) return;
    report.add("destroy " + footer->name + " rowvane.footer.height=0");
    report.change();
}

}  // namespace

void placePageParts(GeneratedReport& report) {
    std::vector<GeneratedObject> objects = report.objects();
    // Remove the title and footer of the library.
    for (const GeneratedObject& object : objects)
        if (object.kind == "title" || object.band == "footer" ||
            (object.kind == "compute" && object.band == report.headingBand()))
            report.add("destroy " + object.name);
    report.change();
    objects = report.objects();
    const auto column = std::ranges::find(objects, "column", &GeneratedObject::kind);
    const std::string like = column == objects.end() ? "" : column->name;
    const auto heading = std::ranges::find(objects, report.headingBand(), &GeneratedObject::band);
    const double left = heading != objects.end()  ? heading->x
                        : column != objects.end() ? std::ranges::min(objects, {}, &GeneratedObject::x).x
                                                  : 2;
    placeTitle(report, objects, like, left);
    placeFooter(report, like, left);
    report.change();
}

void fitPageParts(GeneratedReport& report, ShownOn shownOn) {
    const std::vector<GeneratedObject> objects = report.objects();
    const TextWidths widths(report, objects, shownOn);
    fitTitle(report, objects, widths);
    const GeneratedObject* footer = find(objects, GeneratedObject::footer);
    if (footer && report.isGridLike()) fitFooter(report, objects, *footer, widths);
    report.change();
    // A window with a footer only shows whole records, and those of a form are high.
    if (shownOn == ShownOn::Window && report.isForm()) removeFooter(report);
    if (shownOn == ShownOn::Window) removeFooterOfGrid(report);
}

void removeFooterOfGrid(GeneratedReport& report) {
    if (report.isGridLike()) removeFooter(report);
}
