#include "generated/paper.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "generated/generated_report.h"
#include "rowvane/rowvane.h"

namespace {

// Of A4 and of letter paper, the narrower one first.
struct Widths {
    double narrower, wider;
};
constexpr Widths upright = {793.7, 816}, across = {1056, 1122.5};
constexpr double leastMargin = 24, usualMargin = 76;
constexpr int littleSmaller = 90, smaller = 70, smallest = 60;  // percent
// Of tables that go on beside their sheet. It shrinks with their letters, and no printer needs more then: all
// begin the next sheet at the same place.
constexpr double marginBeside = 35;

const std::string margin = "rowvane.print.margin.";

}  // namespace

Paper::Paper(const GeneratedReport& report)
    : isPeoples_(report.isPeoples("rowvane.print.orientation")),
      isAcross_(report.property("rowvane.print.orientation") == "1") {
    for (const char* side : {"left", "right"}) {
        const bool isOurs = !isSaid(report, side);
        margins_ += isOurs ? leastMargin : report.across(margin + side);
        ours_ += isOurs;
    }
}

bool Paper::isSaid(const GeneratedReport& report, const char* side) const {
    return report.isPeoples(margin + side) || !report.said(margin + side).empty();
}

double Paper::roomUpright() const {
    const double paper = isPeoples_ && isAcross_ ? across.narrower : upright.narrower;
    return (paper - margins_) * 100 / littleSmaller;
}

double Paper::roomAcross() const {
    const double paper = isPeoples_ && !isAcross_ ? upright.narrower : across.narrower;
    return (paper - margins_) * 100 / littleSmaller;
}

double Paper::mostRoom() const {
    return roomAcross() * littleSmaller / smaller;
}

double Paper::placeWhole(double x, double width) const {
    constexpr double rounding = 4;
    const Widths& paper = isPeoples_ && !isAcross_ ? upright : across;
    const auto room = [&](double sheet) {  // where margins shrink like letters, and ours make up for it
        return sheet * 100 / smaller - margins_ - ours_ * (marginBeside - leastMargin);
    };
    // Where the column would begin if no edge before its end cut it.
    const auto behindEdge = [&](double place) {
        for (double sheet : {room(paper.narrower), room(paper.wider)}) {
            const double edge = std::floor((place + width + rounding) / sheet) * sheet;
            if (edge > 0 && place < edge) return edge + rounding;
        }
        return place;
    };
    for (double place = x; place < x + room(paper.narrower);) {
        const double next = behindEdge(place);
        if (next == place) return place;
        place = next;
    }
    return behindEdge(x);  // it is too wide to be whole on both
}

void Paper::choose(GeneratedReport& report, Columns columns) const {
    constexpr double rounding = 2;
    const double width = rvInfoGetRVWidth(report.control());
    const bool isAcross = isPeoples_ ? isAcross_ : width > roomUpright() || columns == Columns::Come;
    const double paper = (isAcross ? across : upright).narrower - rounding;
    // Where even the smallest letters need a second sheet, larger ones do no harm.
    const double fitting = (paper - margins_) * 100 / std::max(width, 1.0);
    const bool goesOnBeside = fitting < smallest;
    const int scale = static_cast<int>(goesOnBeside ? smaller : std::min(fitting, 100.0));
    report.set("rowvane.print.orientation", isAcross ? "1" : "0");
    if (scale < 100) report.set("rowvane.print.scale", std::to_string(scale));
    const double left = std::max(paper - margins_ - width * scale / 100, 0.0);
    for (const char* side : {"left", "right"})
        if (!isSaid(report, side))
            report.setAcross(margin + side,
                             goesOnBeside ? marginBeside : std::min(leastMargin + left / ours_, usualMargin));
    for (const char* side : {"top", "bottom"})
        if (!isSaid(report, side)) report.setDown(margin + side, usualMargin);
    report.change();
}
