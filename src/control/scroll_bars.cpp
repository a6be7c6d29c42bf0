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

// Returns the settings of a scroll bar for a position in the report, in pixels.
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

// Returns whether the report scrolls while the user drags the thumb. Otherwise, it scrolls when the thumb is
// released.
bool followsThumb(RVRowvaneCtrl& control) {
    return control.preview() || (control.instance().windowStyle & controlScrollsLive);
}

void scrollTo(RVRowvaneCtrl& control, std::int64_t y) {
    scrollVertically(control, static_cast<int>(std::clamp<std::int64_t>(y, 0, INT32_MAX)));
}

// Returns the position after a step from the current one.
std::int64_t positionAfter(RVRowvaneCtrl& control, int code) {
    if (const PagePreview* preview = control.preview()) return preview->after(code);
    const ReportView& view = control.view();
    if (view.layout.rowCount() == 0) return view.scrollY;
    const Way way = code == SB_LINEUP || code == SB_PAGEUP ? Way::Up : Way::Down;
    const bool byPage = view.instance.scrollsByPage || code == SB_PAGEUP || code == SB_PAGEDOWN;
    return byPage ? pageBeside(view, way, HighRow::GoesOn) : lineBeside(view, way);
}

constexpr int breadth = GetSystemMetrics(SM_CXVSCROLL);

Size roomBeside(Size client, bool across, bool down) {
    return {std::max(client.width - (down ? breadth : 0), 0),
            std::max(client.height - (across ? breadth : 0), 0)};
}

}  // namespace

void updateScrollBars(RVRowvaneCtrl& control) {
    if (control.splitBars().update(control)) return;
    const RVInstance& instance = control.view().instance;
    const auto window = static_cast<WindowHandle>(instance.window);
    // Showing one bar can reduce the space so that the other one is needed, too.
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
    bool across = !pieces_[LeftBar].place.isEmpty(), down = !pieces_[VerticalBar].place.isEmpty();
    auto makeRoom = [&] {
        const Size room = roomBeside(client, across, down);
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

Size SplitScrollBars::roomIn(Size client) const {
    return roomBeside(client, !pieces_[LeftBar].place.isEmpty(), !pieces_[VerticalBar].place.isEmpty());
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
        case SB_PAGEDOWN:
            target = positionAfter(control, code);
            break;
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
    scrollTo(control, target);
}

void scrollByNotch(RVRowvaneCtrl& control, Way way) {
    const bool isUp = way == Way::Up;
    const ReportView& view = control.view();
    if (PagePreview* preview = control.preview()) preview->showNumber(false);
    const std::int64_t page = positionAfter(control, isUp ? SB_PAGEUP : SB_PAGEDOWN);
    bool byPage = !control.preview() && view.layout.rowCount() > 0 &&
                  isHigherThanWindow(view, view.layout.lineAt(view.scrollY));
    for (int line = 0; line < linesPerNotch; ++line) {
        const std::int64_t next = positionAfter(control, isUp ? SB_LINEUP : SB_LINEDOWN);
        byPage |= isUp ? next <= page : next >= page;
        scrollTo(control, byPage ? page : next);  // sends an event, whose handler may delete rows
        if (byPage) return;
    }
}

}  // namespace rowvane
