#include "generated/fitted_columns.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>

#include "generated/text_widths.h"
#include "rowvane/rowvane.h"

namespace {

constexpr double airInGrid = 10, lineOfGrid = 2;

// A column with what stands above and below it.
struct Strip {
    const GeneratedObject* cell;
    double wanted = 0;  // by the cells
    double least = 0;   // by headings and totals, which have one line
    double x = 0, width = 0;
};

class ColumnFitter {
 public:
    ColumnFitter(GeneratedReport& report, const std::vector<GeneratedObject>& objects, ShownOn shownOn)
        : report_(report), objects_(objects), widths_(report, objects), shownOn_(shownOn) {}

    void fit() {
        if (!findStrips()) return;
        measure();
        share();
        if (report_.is(GeneratedReport::Crosstab)) fitTitles();
        place();
        if (report_.is(GeneratedReport::Tree)) placeNamesOfGroups();
        letGrow();
        report_.change();
    }

 private:
    bool findStrips();
    std::size_t stripAt(double x) const;
    bool hasLostColumn(const GeneratedObject&) const;
    double widthAround(const GeneratedObject&) const;
    void measure();
    void share();
    double widthOf(std::size_t first, std::size_t last) const;
    void fitTitles();
    void place();
    void placeNamesOfGroups();
    void letGrow();

    GeneratedReport& report_;
    const std::vector<GeneratedObject>& objects_;
    const TextWidths widths_;
    const ShownOn shownOn_;
    std::vector<Strip> strips_;  // from left to right
    std::string headingBand_ = "header";
};

// False where people have placed a column themselves.
bool ColumnFitter::findStrips() {
    for (const GeneratedObject& object : objects_) {
        if (object.kind == "text" && object.band.starts_with("header["))
            headingBand_ = std::max(headingBand_, object.band);
        const bool standsAboveRows = object.isNameOfGroup() && !report_.isTree();
        if (!object.isOfRow() && !standsAboveRows) continue;
        if (report_.isPeoples(object.name + ".x")) return false;
        if (report_.isWritten(object) || report_.is(GeneratedReport::Crosstab)) strips_.push_back({&object});
    }
    std::ranges::sort(strips_, {}, [](const Strip& strip) { return strip.cell->x; });
    return !strips_.empty();
}

std::size_t ColumnFitter::stripAt(double x) const {
    constexpr double rounding = 1;
    std::size_t found = 0;
    while (found + 1 < strips_.size() && strips_[found + 1].cell->x <= x + rounding) ++found;
    return found;
}

// Of a heading whose column people have taken away.
bool ColumnFitter::hasLostColumn(const GeneratedObject& heading) const {
    constexpr double rounding = 1;
    if (!report_.is(GeneratedReport::Table) || heading.kind != "text" || heading.band != "header")
        return false;
    return report_.isWritten(heading) && !report_.isPeoples(heading.name + ".x") &&
           std::abs(strips_[stripAt(heading.x)].cell->x - heading.x) > rounding;
}

// Of what stands above or below cells; 0 for what has nothing to do with them.
double ColumnFitter::widthAround(const GeneratedObject& object) const {
    if (object.kind == "text" && object.band == headingBand_)
        return widths_.ofText(report_.textOf(object), object);
    if (object.isTotal() && !object.isOfRow()) return widths_.ofTotal(object);
    if (object.isNameOfGroup() && report_.is(GeneratedReport::GridTree)) return widths_.ofCells(object);
    return 0;
}

void ColumnFitter::measure() {
    constexpr double emptyText = 100, emptyNumber = 60;
    const bool isEmpty = rvSendMessage(report_.control(), RV_MSG_ROW_COUNT, 0, 0) == 0;
    for (Strip& strip : strips_) {
        const GeneratedObject& cell = *strip.cell;
        strip.wanted = cell.kind == "column" ? widths_.ofCells(cell) : widths_.ofTotal(cell);
        if (isEmpty || (shownOn_ == ShownOn::Window && cell.isText()))
            strip.least = cell.isText() ? emptyText : emptyNumber;
    }
    for (const GeneratedObject& object : objects_) {
        if (hasLostColumn(object)) continue;
        Strip& strip = strips_[stripAt(object.x)];
        const double before = std::max(strip.cell->x - object.x, 0.0);
        strip.least = std::max(strip.least, widthAround(object) - before);
    }
}

// Small letters are better than torn texts: these break only where the report would be too wide even then.
void ColumnFitter::share() {
    constexpr double inch = 96, widestReport = 10.5 * inch / 0.7, usualSpace = 12;
    const bool isGrid = report_.isGridLike();
    const std::string said = report_.said("style.horizontal_spread");
    const double space = isGrid         ? lineOfGrid
                         : said.empty() ? usualSpace
                                        : report_.pixelsAcross(std::atoi(said.c_str()));
    double left = strips_.front().cell->x;
    for (const GeneratedObject& object : objects_)
        if (hasLostColumn(object)) left = std::min(left, object.x);
    for (double widest : {240, 180, 120}) {
        double x = left;
        for (Strip& strip : strips_) {
            const double cells = strip.cell->isText() ? std::min(strip.wanted, widest) : strip.wanted;
            const bool isPeoples = report_.isPeoples(strip.cell->name + ".width");
            strip.x = x;
            strip.width =
                isPeoples ? strip.cell->width : std::max(cells, strip.least) + (isGrid ? airInGrid : 0);
            x += strip.width + space;
        }
        if (x - space <= widestReport) break;
    }
}

double ColumnFitter::widthOf(std::size_t first, std::size_t last) const {
    double width = -lineOfGrid;
    for (std::size_t i = first; i <= last; ++i) width += strips_[i].width + lineOfGrid;
    return width;
}

// Titles above several columns of a crosstab don't follow these by themselves.
void ColumnFitter::fitTitles() {
    constexpr double rounding = 2;
    struct Title {
        const GeneratedObject* object;
        std::size_t first, last;
    };
    std::vector<Title> titles;
    for (const GeneratedObject& object : objects_) {
        if (object.kind != "text" || !object.band.starts_with("header[") || object.band == headingBand_)
            continue;
        double next = INT_MAX;  // where the title beside it stands
        for (const GeneratedObject& other : objects_)
            if (other.band == object.band && other.x > object.x) next = std::min(next, other.x);
        const double needed = widths_.ofText(report_.textOf(object), object) + airInGrid;
        const std::size_t first = stripAt(object.x);
        std::size_t last = first;
        for (; last + 1 < strips_.size(); ++last) {
            const double x = strips_[last + 1].cell->x;
            const bool isAbove = x < object.x + object.width - rounding;
            if (!isAbove && (x > next - rounding || widthOf(first, last) >= needed)) break;
        }
        strips_[last].width += std::max(needed - widthOf(first, last), 0.0);
        titles.push_back({&object, first, last});
    }
    for (const Title& title : titles)
        report_.setAcross(title.object->name + ".width", widthOf(title.first, title.last));
}

void ColumnFitter::place() {
    for (const Strip& strip : strips_) report_.setAcross(strip.cell->name + ".width", strip.width);
    if (report_.isGridLike()) return;  // it moves all others itself
    for (const Strip& strip : strips_) report_.setAcross(strip.cell->name + ".x", strip.x);
    for (const GeneratedObject& object : objects_) {
        if (!report_.isWritten(object)) continue;
        if (hasLostColumn(object)) {
            report_.add("destroy " + object.name);
            continue;
        }
        const Strip& strip = strips_[stripAt(object.x)];
        const double before = strip.cell->x - object.x;
        if ((object.kind == "text" && object.band == "header") || (object.isTotal() && !object.isOfRow())) {
            report_.setAcross(object.name + ".x", strip.x - before);
            report_.setAcross(object.name + ".width", strip.width + before);
        } else if (object.kind == "line") {
            report_.setAcross(object.name + ".x2", strips_.back().x + strips_.back().width);
        }
    }
}

// They have their row to themselves.
void ColumnFitter::placeNamesOfGroups() {
    constexpr double space = 12;
    double x = 0;
    for (const GeneratedObject& object : objects_) {
        if (!object.isNameOfGroup()) continue;
        if (x == 0) x = object.x;
        const double width = widths_.ofCells(object);
        report_.setAcross(object.name + ".x", x);
        report_.setAcross(object.name + ".width", width);
        x += width + space;
    }
}

// All cells of a row, so that their texts stand at one height. In a window the enter key leads on from texts
// of one line, so that only those get more which have them already.
void ColumnFitter::letGrow() {
    bool breaks = false, grows = false;
    for (const Strip& strip : strips_) {
        const GeneratedObject& cell = *strip.cell;
        if (!cell.isText()) continue;
        const bool isBroken = strip.wanted > strip.width - (report_.isGridLike() ? airInGrid : 0);
        const bool hasLines =
            isBroken || report_.numberOfAll("sum(if(pos(" + cell.value + ", char(10)) > 0, 1, 0)") > 0;
        breaks = breaks || isBroken;
        if (hasLines) {
            report_.set(cell.name + ".edit.autohscroll", "no");
            report_.set(cell.name + ".edit.autovscroll", "yes");
        }
        if (!hasLines && shownOn_ == ShownOn::Window) continue;
        grows = true;
        report_.set(cell.name + ".height.autosize", "yes");
        if (cell.isNameOfGroup()) report_.set("rowvane.header.1.height.autosize", "yes");
    }
    if (grows) {
        report_.set("rowvane.detail.height.autosize", "yes");
        for (const Strip& strip : strips_)
            if (!strip.cell->isText()) report_.set(strip.cell->name + ".height.autosize", "yes");
    }
    // Web pages would round the columns down and break names.
    if (report_.isGridLike() && !breaks) report_.set("rowvane.htmltable.nowrap", "yes");
}

}  // namespace

void fitColumns(GeneratedReport& report, const std::vector<GeneratedObject>& objects, ShownOn shownOn) {
    ColumnFitter(report, objects, shownOn).fit();
}
