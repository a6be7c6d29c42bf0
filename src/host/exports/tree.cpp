#include "control/tree_changes.h"
#include "core/control_view.h"
#include "core/instance.h"
#include "data/editing/item.h"
#include "host/api_frame.h"
#include "objects/tree_settings.h"

// The nodes of a tree. Rows and levels count from 1 in these functions.

using namespace rowvane;

namespace {

// Updates the groups if rows have changed.
void findNodes(const RVInstance& instance) {
    if (instance.view) instance.view->bringUpToDate();
}

int32_t change(RVHandle control, Expand expand, TreeNodes nodes, int32_t row = 0, int32_t level = 0) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        findNodes(instance);
        return expandTreeNodes(instance, expand, nodes, countedFrom0(row), countedFrom0(level));
    });
}

}  // namespace

int32_t rvExpand(RVHandle control, int32_t row, int32_t level) {
    return change(control, Expand::Yes, TreeNodes::One, row, level);
}
int32_t rvCollapse(RVHandle control, int32_t row, int32_t level) {
    return change(control, Expand::No, TreeNodes::One, row, level);
}
int32_t rvExpandTreeNodeRecursive(RVHandle control, int32_t row, int32_t level) {
    return change(control, Expand::Yes, TreeNodes::Branch, row, level);
}
int32_t rvCollapseTreeNodeRecursive(RVHandle control, int32_t row, int32_t level) {
    return change(control, Expand::No, TreeNodes::Branch, row, level);
}
int32_t rvExpandTreeLevel(RVHandle control, int32_t level) {
    return change(control, Expand::Yes, TreeNodes::Level, 0, level);
}
int32_t rvCollapseTreeLevel(RVHandle control, int32_t level) {
    return change(control, Expand::No, TreeNodes::Level, 0, level);
}
int32_t rvExpandAllTreeNodes(RVHandle control) {
    return change(control, Expand::Yes, TreeNodes::All);
}
int32_t rvCollapseAllTreeNodes(RVHandle control) {
    return change(control, Expand::No, TreeNodes::All);
}

int32_t rvIsExpanded(RVHandle control, int32_t row, int32_t level) {
    return askControl(control, [=](RVInstance& instance) -> int32_t {
        if (!instance.tree) return RV_ERR_NO_TREE;
        findNodes(instance);
        RVTreeState& state = instance.tree->state;
        if (!state.node(instance, countedFrom0(row), countedFrom0(level))) return RV_ERR_HANDLE;
        return state.isExpanded(instance, countedFrom0(row), countedFrom0(level));
    });
}

int32_t rvSelectTreeNode(RVHandle control, int32_t row, int32_t level, int32_t select) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        findNodes(instance);
        return selectTreeNode(instance, select ? Select::Yes : Select::No, countedFrom0(row),
                              countedFrom0(level));
    });
}
