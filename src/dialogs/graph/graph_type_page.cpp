/*
 * Implements the property page for the whole graph: type, sorting, legend, title, percentages and
 * view. fill() shows the working copy in the controls and enables those that suit the graph type.
 * command() and scroll() take input into the working copy at once and call changed(), which
 * repaints the preview. Text fields are taken when they lose the focus, and read() takes them
 * again before the page is left or applied. The tables percentages and views tie control ids to
 * setters and members of BGRGraph, so that one loop serves several controls.
 */
#include <cmath>

#include "dialogs/graph/graph_page.h"
#include "dialogs/graph/type_pictures.h"
#include "platform/text/string_table.h"
#include "platform/window/control_look.h"
#include "platform/window/scroll_bar.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

// The numbers must match the controls in dialog template 1500, which graphPageKind() assigns to
// this page.
enum ControlId : int {
    Legend = 1517,
    Overlap = 1527,
    Gap = 1528,
    Title = 1529,
    Preview = 1547,
    SeriesSort = 1554,
    CategorySort = 1555,
    Types = 1557,
    OverlapSpin = 1558,
    GapSpin = 1559,
    LegendLabel = 1560,
    Elevation = 1614,
    Rotation = 1615,
    Perspective = 1616,
    Depth = 1619,
    DepthSpin = 1622,
};

// Rounds instead of truncating, since a fraction such as 0.29 times 100 can come out slightly
// below 29.
int percentOf(double part) {
    return static_cast<int>(std::lround(part * 100));
}

// The page of the whole graph: its type, its view and its legend.
class GraphTypePage final : public GraphPage {
 public:
    GraphTypePage(WindowHandle page, const GraphPageStart& start) : GraphPage(page, start.editing) {
        // Must be set here: handle() replaces the procedure of this control right after
        // construction.
        shownId_ = Preview;
        const WindowHandle list = control(Types);
        sendMessage(list, LB_SETCOLUMNWIDTH, cellWidth);
        sendMessage(list, LB_SETITEMHEIGHT, 0, cellHeight);
        // The types are filled in once, without a selection, because fill() merely selects among
        // them. The other lists are filled anew by fill().
        fillChoices(list, graphTypes, -1);
    }
    static LResult procedure(WindowHandle page, unsigned message, WParam wParam, LParam lParam) {
        return GraphPage::procedure<GraphTypePage>(page, message, wParam, lParam);
    }

 private:
    static constexpr int cellWidth = 72, cellHeight = 61;

    // A field for a percentage, with arrow buttons.
    struct Percentage {
        // The limits apply to typed numbers in take() and set the range of the scroll bar.
        int field, spin, least, most;
        // The setter takes a whole percentage, while the member holds a fraction: 50 against 0.5.
        // percentOf() converts back.
        int (BGRGraph::*set)(int);
        double BGRGraph::*value;
    };
    // read() picks entries by index, so their order matters: 0 is the overlap, 1 the gap, 2 the
    // depth.
    static constexpr Percentage percentages[] = {
        {Overlap, OverlapSpin, 0, 100, &BGRGraph::setOverlap, &BGRGraph::overlap},
        {Gap, GapSpin, 0, 999, &BGRGraph::setGap, &BGRGraph::gap},
        {Depth, DepthSpin, 10, 500, &BGRGraph::setDepth, &BGRGraph::depth},
    };
    // A scroll bar that changes the view of the graph. The scroll bar for the perspective has its maximum at
    // the top.
    struct View {
        int id, least, most;
        int (BGRGraph::*set)(int);
        int BGRGraph::*value;
    };
    static constexpr View views[] = {
        {Elevation, -90, 90, &BGRGraph::setElevation, &BGRGraph::elevation},
        {Rotation, -90, 90, &BGRGraph::setRotation, &BGRGraph::rotation},
        {Perspective, 0, 99, &BGRGraph::setPerspective, &BGRGraph::perspective},
    };

    void fill() override;
    void command(int id, unsigned notification) override;
    void scroll(int id, int code, int thumb) override;
    bool drawItem(int id, const ListItem&) override;
    void drawShown(Canvas& canvas, const Rect& place) override { editing_->working.show(canvas, place); }
    int read() override;
    void apply(BGRGraph& target) override;
    int reason(int id) const override;
    int helpTopic() const override { return 171; }

    void show(const Percentage&) const;
    void show(const View&) const;
    bool take(const Percentage&);
};

void GraphTypePage::fill() {
    const BGRGraph& shown = graph();
    choose(control(Types), static_cast<int>(shown.type()));
    fillChoices(control(SeriesSort), sortModes, static_cast<int>(shown.seriesSort()));
    fillChoices(control(CategorySort), sortModes, static_cast<int>(shown.categories().sort));
    fillChoices(control(Legend), legendLocations, static_cast<int>(shown.legend));
    setText(Title, shown.title);
    for (const Percentage& each : percentages) show(each);
    for (const View& each : views) show(each);

    const BGRBaseType base = shown.baseType();
    // A pie can have a legend with a single series; other types need at least two.
    const bool hasLegend = base == BGRBaseType::Pie || shown.seriesCount() > 1;
    const bool hasBars = base == BGRBaseType::Bar || base == BGRBaseType::Column;
    // Compares the exact type, not the base type: stacked, solid and 3D bars get no overlap field.
    const bool isPlain = shown.type() == BGRGraphType::Bar || shown.type() == BGRGraphType::Column;
    for (int id : {LegendLabel, Legend}) enable(id, hasLegend);
    for (int id : {Gap, GapSpin}) enable(id, hasBars || shown.is3D);
    for (int id : {Overlap, OverlapSpin}) enable(id, isPlain);
    for (int id : {Elevation, Rotation, Perspective, Depth, DepthSpin}) enable(id, shown.is3D);
}

// The thumb runs against the value, because the upper arrow raises the percentage. A depth of 100
// puts it at 10 + 500 - 100 = 410.
void GraphTypePage::show(const Percentage& each) const {
    const int percent = percentOf(graph().*each.value);
    setNumber(each.field, percent);
    // The thumb never reaches the end, so that both arrow buttons keep working.
    setScrollInfo(control(each.spin), SB_CTL, {each.least, each.most, 0, each.least + each.most - percent});
}

void GraphTypePage::show(const View& each) const {
    // The perspective is mirrored to have its maximum at the top: 30 puts the thumb at 70, and
    // scroll() turns 70 back into 30.
    const int value = graph().*each.value;
    setScrollInfo(control(each.id), SB_CTL,
                  {each.least, each.most, 0, each.id == Perspective ? 100 - value : value});
}

// Returns false if the text isn't a valid percentage.
bool GraphTypePage::take(const Percentage& each) {
    const auto percent = dialogNumber(page_, each.field);
    // The upper limit is compared as unsigned first, so a huge number can't become negative in the
    // cast that follows. A depth of 5 fails at the lower limit of 10.
    const bool fits = percent && *percent <= static_cast<std::uint32_t>(each.most) &&
                      static_cast<int>(*percent) >= each.least;
    // Has no effect for graph types without this setting.
    if (fits) (graph().*each.set)(static_cast<int>(*percent));
    return fits;
}

void GraphTypePage::command(int id, unsigned notification) {
    // LBN_SELCHANGE and CBN_SELCHANGE have the same value, so this covers the list box and the
    // combo boxes.
    const bool isChosen = notification == LBN_SELCHANGE;
    if (id == Types && isChosen) {
        const int type = chosenCode(control(Types));
        // Nothing selected, or a type that the graph didn't accept: the page stays as it is.
        if (type < 0 || graph().setType(static_cast<BGRGraphType>(type)) != 0) return;
        // The type decides which controls are enabled. changed() has to follow, since it does not
        // mark the page while refill() is running.
        refill();
        return changed();
    }
    if (id == SeriesSort && isChosen) {
        graph().setSeriesSort(static_cast<BGRSortMode>(chosenCode(control(id))));
        return changed();
    }
    if (id == CategorySort && isChosen) {
        graph().setCategorySort(static_cast<BGRSortMode>(chosenCode(control(id))));
        return changed();
    }
    if (id == Legend && isChosen) {
        graph().legend = static_cast<BGRLegendLocation>(chosenCode(control(id)));
        return changed();
    }
    // takeModified() clears the flag, so an invalid entry is reported once here. read() checks the
    // text again whether or not it was modified.
    if (notification != EN_KILLFOCUS || !takeModified(id)) return;
    if (id == Title) {
        graph().title = text(Title);
        return changed();
    }
    for (const Percentage& each : percentages) {
        if (id != each.field) continue;
        if (!take(each)) return complain(id);
        // Writes back the value that the graph now holds and moves the thumb of the arrow buttons
        // to match.
        show(each);
        changed();
    }
}

void GraphTypePage::scroll(int id, int code, int thumb) {
    for (const Percentage& each : percentages) {
        // These scroll bars serve as a pair of arrow buttons, so other scroll codes are ignored.
        if (id != each.spin || (code != SB_LINEUP && code != SB_LINEDOWN)) continue;
        const int step = code == SB_LINEUP ? 5 : -5;
        // The step starts from the stored value and not from the text in the field. If the setter
        // returns a negative number, field and preview stay unchanged.
        if ((graph().*each.set)(percentOf(graph().*each.value) + step) < 0) return;
        show(each);
        return changed();
    }
    for (const View& each : views) {
        if (id != each.id) continue;
        const bool isPerspective = id == Perspective;
        // The negative line step reverses the arrows for the perspective. SB_LINEUP turns a
        // perspective of 30 into 31, but an elevation of 30 into 25.
        const int line = isPerspective ? -1 : 5, value = graph().*each.value;
        const auto next = [&]() -> std::optional<int> {
            switch (code) {
                case SB_LINEUP:
                    return value - line;
                case SB_LINEDOWN:
                    return value + line;
                case SB_PAGEUP:
                    return value + (isPerspective ? 10 : -10);
                case SB_PAGEDOWN:
                    return value + (isPerspective ? -10 : 10);
                case SB_THUMBPOSITION:
                    return isPerspective ? 100 - thumb : thumb;
                // This includes SB_THUMBTRACK, so dragging changes the view when the thumb is
                // released.
                default:
                    return std::nullopt;
            }
        }();
        if (!next) return;
        (graph().*each.set)(*next);
        // Reads the value back from the graph, so the thumb shows what the setter made of the
        // request.
        show(each);
        return changed();
    }
}

bool GraphTypePage::drawItem(int id, const ListItem& item) {
    if (id != Types) return false;
    constexpr Size picture{48, 34};
    const Rect& cell = item.place;
    // Centers the picture: a cell 72 wide leaves 12 on both sides. Vertically it takes 3 to 37,
    // and the name starts at 38, which leaves 23 of the 61 for text.
    const int left = cell.left + (cell.width() - picture.width) / 2, top = cell.top + 3;
    const Rect place{left, top, left + picture.width, top + picture.height};
    item.canvas.fillRect(place, {.color = GetSysColor(COLOR_WINDOW)});
    // The item data is the code that fillChoices() stored, here a graph type.
    drawTypePicture(item.canvas, static_cast<BGRGraphType>(item.data), place);
    Rect below{cell.left, top + picture.height + 1, cell.right, cell.bottom};
    shrDrawText(item.canvas, {.font = &item.font, .color = item.ink}, item.text, below,
                DT_CENTER | DT_WORDBREAK | DT_NOPREFIX);
    return true;
}

int GraphTypePage::read() {
    // Disabled fields are skipped, so a setting that doesn't apply to the type can't keep the page
    // open. The first invalid field ends the check in the order gap, overlap, depth.
    for (const Percentage& each : {percentages[1], percentages[0], percentages[2]})
        if (isWindowEnabled(control(each.field)) && !take(each)) return each.field;
    // The title may still have the focus, for example if Enter pressed the OK button, and then no
    // EN_KILLFOCUS has delivered its text.
    if (takeModified(Title)) graph().title = text(Title);
    graph().dirty = true;
    return 0;
}

// Copies settings and axes rather than assigning the whole graph, which would also bring over the
// test data that GraphEditing gives a copy without points.
void GraphTypePage::apply(BGRGraph& target) {
    target.copySettings(graph());
    for (BGRAxisKind kind : {BGRAxisKind::Series, BGRAxisKind::Category, BGRAxisKind::Value})
        target.copyAxis(graph(), kind);
}

// With 0, the message box shows the general message without a second paragraph.
int GraphTypePage::reason(int id) const {
    return id == Overlap ? text_id::OverlapNotValid
           : id == Gap   ? text_id::GapNotValid
           : id == Depth ? text_id::DepthNotValid
                         : 0;
}

}  // namespace

// Gives graphPageKind() a plain function to point to, as the page class is local to its source
// file.
LResult QFBGraphDefDlgProc(WindowHandle page, unsigned message, WParam wParam, LParam lParam) {
    return GraphTypePage::procedure(page, message, wParam, lParam);
}

}  // namespace rowvane
