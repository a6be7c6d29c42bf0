#include "control/grid_steps.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "core/gob.h"
#include "layout/report_root.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int lineWidth = 2;  // between columns

struct Span {
    int start, end;
};

// Returns the positions of all columns with a width. The first one begins at the left edge of the report.
std::vector<Span> spansOf(const ReportView& view) {
    std::vector<Span> spans;
    const auto& root = static_cast<const RVReportRoot&>(*view.instance.root);
    for (const auto& column : root.gridColumns.columns()) {
        const int x = column.key->x(view.instance), width = column.key->width(view.instance);
        if (width > 0) spans.push_back({spans.empty() ? 0 : x - lineWidth, x + width});
    }
    return spans;
}

}  // namespace

int gridScrollStep(const ReportView& view, Pane pane, int code, int usual) {
    const std::vector<Span> spans = spansOf(view);
    if (spans.empty()) return usual;
    const int position = pane == Pane::Left ? view.scrollX : view.rightScrollX;
    const int width = paneArea(view, pane).width(), right = position + width, near = 2 * std::abs(usual);
    const int toEnd = std::max(spans.back().end + lineWidth - right, 0);
    const auto before = [&](int x) {  // the last column that begins before x
        const auto behind = std::ranges::find_if(spans, [x](const Span& span) { return span.start >= x; });
        return behind == spans.begin() ? behind : behind - 1;
    };
    const auto startOf = [&](auto span) { return span == spans.end() ? toEnd : span->start - position; };
    switch (code) {
        case SB_LINELEFT: {
            const int step = startOf(before(position));
            return position == 0 ? 0 : -step > near ? usual : step;
        }
        case SB_LINERIGHT: {
            const auto next =
                std::ranges::find_if(spans, [=](const Span& span) { return span.start > position; });
            if (next == spans.end()) return std::min(toEnd, usual);
            return startOf(next) > near ? usual : startOf(next);
        }
        case SB_PAGELEFT: {
            const int target = std::max(position - width, 0);
            const auto first =
                std::ranges::find_if(spans, [=](const Span& span) { return span.end > target; });
            if (first == spans.end() || first->end + lineWidth >= position) return -std::min(position, width);
            return startOf(first->start == target ? first : first + 1);
        }
        case SB_PAGERIGHT: {
            const auto last = before(right);
            if (last + 1 == spans.end() && last->end <= right) return 0;
            if (last->start > position) return startOf(last->end <= right ? last + 1 : last);
            if (last->end + lineWidth >= position + 2 * width) return usual;
            return last->end > right ? last->end + lineWidth - right : startOf(last + 1);
        }
        case SB_LEFT:
            return -position;
        case SB_RIGHT:
            return toEnd;
        default:
            return usual;
    }
}

}  // namespace rowvane
