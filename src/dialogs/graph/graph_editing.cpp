/*
 * Prepares the editing of a graph in a property sheet and runs the sheet. GraphEditing copies the
 * graph and remembers the number of the original, by which target() looks it up again. The sheet's
 * pages share one GraphEditing, so they work on the same copy.
 */
#include "dialogs/graph/graph_editing.h"

#include <algorithm>

#include "platform/window/property_sheet.h"

namespace rowvane {

GraphEditing::GraphEditing(ShownGraph& graph)
    : working(graph), size{graph.graph.width(), graph.graph.height()}, target_(graph.number.of(graph)) {
    BGRGraph& copy = working.graph;
    // Without any points the preview would have no data to draw, so the copy gets test data. The
    // original stays as it is.
    bool hasPoints = false;
    for (int i = 1; i <= copy.seriesCount(); ++i) hasPoints |= copy.series(i)->pointCount() > 0;
    if (!hasPoints) copy.setTestData();
}

BGRGraph* GraphEditing::target() const {
    ShownGraph* found = findGraph(target_);
    return found ? &found->graph : nullptr;
}

int selectorOf(BGRTextKind kind) {
    static constexpr int selectors[textKindCount] = {-1, 4, 7, 8, 9, 10, 11, 12, 6, 5};
    // As unsigned, a negative kind becomes a large number, so one comparison covers both ends of
    // the table. Kind 1 gives 4, kind 9 gives 5.
    const auto number = static_cast<unsigned>(kind);
    return number < textKindCount ? selectors[number] : -1;
}

const GraphPageKind& graphPageKind(int page) {
    static constexpr GraphPageKind kinds[graphPageCount] = {
        {u"Graph", 1500, QFBGraphDefDlgProc},        {u"Series Axis", 1700, QFBGraphAXDlgProc},
        {u"Category Axis", 1700, QFBGraphAXDlgProc}, {u"Value Axis", 1700, QFBGraphAXDlgProc},
        {u"Text", 1900, QFBGraphTextDlgProc},
    };
    return kinds[std::clamp(page, 0, graphPageCount - 1)];
}

bool bgrPropertySheetRun(WindowHandle owner, std::shared_ptr<GraphEditing> editing, int selector) {
    const int start = pageOf(selector);
    // The pages receive pointers into this vector. It is therefore filled completely before the
    // first address is taken, and lives until the sheet returns. With selector 9, page 4 starts
    // with 9 and the others with their own numbers.
    std::vector<GraphPageStart> starts;
    for (int page = 0; page < graphPageCount; ++page)
        starts.push_back({editing, page == start ? selector : page});
    std::vector<SheetPage> pages;
    for (int page = 0; page < graphPageCount; ++page) {
        const GraphPageKind& kind = graphPageKind(page);
        pages.push_back(
            {kind.title, kind.templateNumber, kind.procedure, &starts[static_cast<std::size_t>(page)]});
    }
    return shrPropertySheet(owner, graphPageKind(start).title, std::move(pages), start);
}

}  // namespace rowvane
