#include "control/scroll_bars.h"

#include <algorithm>
#include <utility>

#include "control/control.h"
#include "control/grid_steps.h"
#include "control/scroll_position.h"
#include "core/control_styles.h"
#include "core/rows/table_block.h"
#include "data/retrieve/retrieve.h"
#include "platform/draw/system_table.h"
#include "platform/window/scroll_bar.h"
#include "platform/window/window_messages.h"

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
    const PagePreview* preview = control.preview();
    return {verticalScrollMaximum(control),
            preview ? preview->page().height : control.view().frame().rows.height};
}
Extent horizontal(RVRowvaneCtrl& control, Pane pane) {
    const PagePreview* preview = control.preview();
    return {horizontalScrollMaximum(control, pane),
            preview ? preview->page().width : paneArea(control.view(), pane).width()};
}

// Otherwise nothing moves until it is let go.
bool followsThumb(RVRowvaneCtrl& control) {
    return control.preview() || (control.instance().windowStyle & controlScrollsLive);
}

// In a tree a step leads from node to node, headers like rows. Pages may leave gaps between them.
std::int64_t nodeBeside(const ReportView& view, int code) {
    const std::int64_t now = view.scrollY, page = view.frame().rows.height;
    std::int64_t above = now, pageAbove = now, below = now, pageBelow = now;
    view.layout.forEachPart(std::max<std::int64_t>(now - page, 0), now + 2 * page,
                            [&](const LayoutStrip& strip, std::int32_t, std::int64_t top) {
                                if (top < now) above = top;
                                if (top >= now - page && pageAbove == now) pageAbove = top;
                                if (top > now && below == now) below = top;
                                const bool isCut = top + strip.height > now + page;
                                if (top > now && isCut && pageBelow == now) pageBelow = top;
                            });
    switch (code) {
        case SB_LINEUP:
            return above;
        case SB_LINEDOWN:
            return below;
        case SB_PAGEUP:
            return std::min(pageAbove, above);  // also past a row that is higher than the window
        default:
            return pageBelow;
    }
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
    if (view.instance.tree) return nodeBeside(view, code);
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
    if (control.splitBars().update(control)) return;
    const RVInstance& instance = control.view().instance;
    const auto window = static_cast<WindowHandle>(instance.window);
    // One bar takes the room that makes the other one necessary.
    Size before;
    for (int pass = 0; pass < 3 && control.size() != before; ++pass) {
        before = control.size();
        if (instance.windowStyle & WS_VSCROLL)
            setScrollInfo(window, SB_VERT, barFor(vertical(control), verticalScrollPosition(control)));
        if (instance.windowStyle & WS_HSCROLL)
            setScrollInfo(
                window, SB_HORZ,
                barFor(horizontal(control, Pane::Left), horizontalScrollPosition(control, Pane::Left)));
    }
}

bool SplitScrollBars::update(RVRowvaneCtrl& control) {
    ReportView& view = control.view();
    const auto window = static_cast<WindowHandle>(view.instance.window);
    const std::uint32_t style = view.instance.windowStyle;
    if (!(style & controlCanSplit) || !(style & WS_HSCROLL)) {
        if (!pieces_[LeftBar].window) return false;
        for (Piece& piece : pieces_) destroyWindow(std::exchange(piece, {}).window);
        splitWindow(control, 0);
        control.resize(clientSize(window));
        return false;
    }
    showScrollBar(window, SB_BOTH, false);
    constexpr std::array<std::pair<std::u16string_view, std::uint32_t>, Count> kinds = {
        {{u"SCROLLBAR", 0},
         {u"SCROLLBAR", 0},
         {u"SCROLLBAR", SBS_VERT},
         {u"STATIC", SS_BLACKRECT},
         {u"STATIC", 0}}};
    for (std::size_t i = 0; i < pieces_.size(); ++i)
        if (!pieces_[i].window)
            pieces_[i].window = createWindow({.className = kinds[i].first,
                                              .style = WS_CHILD | WS_CLIPSIBLINGS | kinds[i].second,
                                              .parent = window,
                                              .id = static_cast<int>(i) + 1});

    const Size client = clientSize(window);
    constexpr int breadth = GetSystemMetrics(SM_CXVSCROLL);
    bool across = !pieces_[LeftBar].place.isEmpty(), down = !pieces_[VerticalBar].place.isEmpty();
    auto makeRoom = [&] {
        const Size room{std::max(client.width - (down ? breadth : 0), 0),
                        std::max(client.height - (across ? breadth : 0), 0)};
        if (room != control.size()) control.resize(room);
    };
    for (int pass = 0; pass < 3; ++pass) {
        makeRoom();
        across = view.splitX > 0 || horizontalScrollMaximum(control, Pane::Left) > 0;
        down = (style & WS_VSCROLL) && verticalScrollMaximum(control) > 0;
    }
    makeRoom();
    control.view();

    const int width = control.size().width, height = control.size().height;
    const int split = view.splitX, rest = split + splitBarWidth;
    auto below = [&](int left, int right) {
        return across ? Rect{left, height, right, height + breadth} : Rect();
    };
    show(Box, below(split, rest));
    show(LeftBar, split > 0 ? below(0, split) : below(rest, width));
    show(RightBar, split > 0 ? below(rest, width) : Rect());
    show(VerticalBar, down ? Rect{width, 0, width + breadth, height} : Rect());
    show(Corner, down ? below(width, width + breadth) : Rect());
    for (Pane pane : {Pane::Left, Pane::Right})
        setScrollInfo(pieces_[pane == Pane::Left ? LeftBar : RightBar].window, SB_CTL,
                      barFor(horizontal(control, pane), horizontalScrollPosition(control, pane)));
    setScrollInfo(pieces_[VerticalBar].window, SB_CTL,
                  barFor(vertical(control), verticalScrollPosition(control)));
    return true;
}

void SplitScrollBars::show(Name name, const Rect& place) {
    Piece& piece = pieces_[name];
    if (place == piece.place) return;
    piece.place = place;
    if (!place.isEmpty()) moveWindow(piece.window, place.left, place.top, place.width(), place.height());
    showWindow(piece.window, !place.isEmpty());
}

Pane SplitScrollBars::paneOf(WindowHandle bar) const {
    return bar && bar == pieces_[RightBar].window ? Pane::Right : Pane::Left;
}

void scrollAcross(RVRowvaneCtrl& control, Pane pane, int code, int thumb) {
    constexpr int stepsOfWindow = 8, leastStep = 10;
    const ReportView& view = control.view();
    const Extent extent = horizontal(control, pane);
    const int lineStep = std::max(view.size.width / stepsOfWindow, leastStep);
    const int now = horizontalScrollPosition(control, pane);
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
        case SB_THUMBTRACK:
            if (!followsThumb(control)) return;
            [[fallthrough]];
        case SB_THUMBPOSITION:
            return scrollHorizontally(control, pane, positionOfThumb(extent, thumb));
        default:
            return;
    }
    if (view.instance.isGridLike() && !control.preview())
        target = now + gridScrollStep(view, pane, code, target - now);
    scrollHorizontally(control, pane, target);
}

void scrollDown(RVRowvaneCtrl& control, int code, int thumb) {
    const ReportView& view = control.view();
    if (PagePreview* preview = control.preview()) preview->showNumber(code == SB_THUMBTRACK);
    if (view.layout.rowCount() == 0 && !control.preview()) return;
    const Extent extent = vertical(control);
    std::int64_t target = 0;
    switch (code) {
        case SB_LINEUP:
        case SB_LINEDOWN:
        case SB_PAGEUP:
        case SB_PAGEDOWN: {
            if (const PagePreview* preview = control.preview()) {
                target = preview->after(code);
                break;
            }
            const bool isUp = code == SB_LINEUP || code == SB_PAGEUP;
            if (view.instance.scrollsByPage) code = isUp ? SB_PAGEUP : SB_PAGEDOWN;
            const bool turnsPage =
                showsPages(view.instance) && extent.page > 0 && (code == SB_PAGEUP || code == SB_PAGEDOWN);
            if (!turnsPage)
                target = lineBeside(view, code);
            else
                target =
                    (isUp ? (view.scrollY - 1) / extent.page : view.scrollY / extent.page + 1) * extent.page;
            break;
        }
        case SB_TOP:
            break;
        case SB_BOTTOM:
            if (!control.preview()) rvRetrieveContinue(control.instance(), MoreRows::All);
            target = verticalScrollMaximum(control);
            break;
        case SB_THUMBTRACK:
            if (!followsThumb(control)) return;
            [[fallthrough]];
        case SB_THUMBPOSITION:
            target = positionOfThumb(extent, thumb);
            break;
        default:
            return;
    }
    scrollVertically(control, static_cast<int>(std::clamp<std::int64_t>(target, 0, INT32_MAX)));
}

}  // namespace rowvane
