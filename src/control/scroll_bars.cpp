#include "control/scroll_bars.h"

#include <algorithm>

#include "control/control.h"
#include "control/scroll_position.h"
#include "core/table_block.h"
#include "platform/scroll_bar.h"
#include "platform/window_messages.h"

namespace rowvane {

namespace {

constexpr int thumbRange = 10'000;

struct Extent {
    int maximum, page;
};

// The bar of a window that stands at a pixel of its report.
ScrollInfo barFor(const Extent& extent, int position) {
    if (extent.maximum <= 0) return {};
    const std::int64_t all = std::int64_t{extent.maximum} + extent.page;
    ScrollInfo bar{.maximum = thumbRange,
                   .page = std::max(static_cast<int>(std::int64_t{thumbRange} * extent.page / all), 1)};
    bar.position = static_cast<int>(std::int64_t{bar.end()} * position / extent.maximum);
    return bar;
}

int positionOfThumb(const Extent& extent, int thumb) {
    const int end = barFor(extent, 0).end();
    return end <= 0 ? 0 : static_cast<int>(std::int64_t{extent.maximum} * thumb / end);
}

Extent vertical(RVRowvaneCtrl& control) {
    return {verticalScrollMaximum(control), control.view().frame().rows.height};
}
Extent horizontal(RVRowvaneCtrl& control) {
    return {horizontalScrollMaximum(control, Pane::Left), paneArea(control.view(), Pane::Left).width()};
}

// The upper edge of the line that a step leads to.
std::int64_t lineBeside(const ReportView& view, int code) {
    const RVTableBlock& table = *view.instance.table;
    const RVLayout& layout = view.layout;
    const std::int32_t height = view.frame().rows.height;
    const LayoutLine first = layout.lineAt(view.scrollY);
    // Part by part where one row fills the window.
    if (first.height > height)
        return view.scrollY + (code == SB_LINEUP || code == SB_PAGEUP ? -height : height) / 5;
    auto top = [&](std::int32_t row) {
        return layout.topWithHeaders(std::clamp(row, 0, layout.rowCount() - 1));
    };
    switch (code) {
        case SB_LINEUP:
            return top(first.firstRow - 1);
        case SB_LINEDOWN:
            return top(first.lastRow() + 1);
        case SB_PAGEDOWN:
            return top(std::max(table.lastVisibleRow, first.lastRow()) + 1);
        default: {
            const std::int64_t above = std::max<std::int64_t>(view.scrollY - height, 0);
            const LayoutLine line = layout.lineAt(above);
            const bool isCut = line.top < above && line.lastRow() + 1 < first.firstRow;
            return top(isCut ? line.lastRow() + 1 : line.firstRow);
        }
    }
}

}  // namespace

void updateScrollBars(RVRowvaneCtrl& control) {
    const RVInstance& instance = control.view().instance;
    const auto window = static_cast<WindowHandle>(instance.window);
    if (instance.windowStyle & WS_VSCROLL)
        setScrollInfo(window, SB_VERT, barFor(vertical(control), verticalScrollPosition(control)));
    if (instance.windowStyle & WS_HSCROLL)
        setScrollInfo(window, SB_HORZ,
                      barFor(horizontal(control), horizontalScrollPosition(control, Pane::Left)));
}

void scrollAcross(RVRowvaneCtrl& control, int code, int thumb) {
    constexpr int lineStep = 10;
    const Extent extent = horizontal(control);
    const int now = horizontalScrollPosition(control, Pane::Left);
    int target = now;
    switch (code) {
        case SB_LINELEFT:
        case SB_LINERIGHT:
            target += code == SB_LINELEFT ? -lineStep : lineStep;
            break;
        case SB_PAGELEFT:
        case SB_PAGERIGHT:
            target += code == SB_PAGELEFT ? -extent.page : extent.page;
            break;
        case SB_LEFT:
        case SB_RIGHT:
            target = code == SB_LEFT ? 0 : extent.maximum;
            break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK:
            target = positionOfThumb(extent, thumb);
            break;
        default:
            return;
    }
    scrollHorizontally(control, Pane::Left, target);
}

void scrollDown(RVRowvaneCtrl& control, int code, int thumb) {
    const ReportView& view = control.view();
    if (view.layout.rowCount() == 0) return;
    const Extent extent = vertical(control);
    std::int64_t target = 0;
    switch (code) {
        case SB_LINEUP:
        case SB_LINEDOWN:
        case SB_PAGEUP:
        case SB_PAGEDOWN: {
            const bool isUp = code == SB_LINEUP || code == SB_PAGEUP;
            if (view.instance.scrollsByPage) code = isUp ? SB_PAGEUP : SB_PAGEDOWN;
            // Groups and previews move by whole pages.
            const bool byPages = !view.instance.groups.empty() || view.instance.print.preview;
            target = byPages ? view.scrollY + (isUp ? -extent.page : extent.page) : lineBeside(view, code);
            break;
        }
        case SB_TOP:
            break;
        case SB_BOTTOM:
            target = extent.maximum;
            break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK:
            target = positionOfThumb(extent, thumb);
            break;
        default:
            return;
    }
    scrollVertically(control, static_cast<int>(std::clamp<std::int64_t>(target, 0, INT32_MAX)));
}

}  // namespace rowvane
