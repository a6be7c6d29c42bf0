#include "control/tree_changes.h"

#include <algorithm>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/row_reference.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "objects/tree_settings.h"
#include "paint/tree_nodes.h"
#include "rowvane/codes.h"

namespace rowvane {

namespace {

std::int32_t notify(RVInstance& instance, RVNotifyCode code, std::int32_t row, std::int32_t level) {
    return notifyHost(instance, code, {row < 0 ? -1 : row + 1, level < 0 ? -1 : level + 1});
}

bool setExpanded(const RVInstance& instance, bool expanded, TreeNodes nodes, std::int32_t row,
                 std::int32_t level) {
    RVTreeState& state = instance.tree->state;
    switch (nodes) {
        case TreeNodes::One:
            return state.setExpanded(instance, row, level, expanded);
        case TreeNodes::Branch:
            return state.setBranchExpanded(instance, row, level, expanded);
        case TreeNodes::Level:
            return state.setLevelExpanded(instance, level, expanded);
        case TreeNodes::All:
            break;
    }
    state.setAllExpanded(instance, expanded);
    return true;
}

void refresh(RVInstance& instance, Effect effect) {
    notifyViews(instance, [&](ControlView& view) { view.definitionChanged(effect); });
}

}  // namespace

int expandTreeNodes(RVInstance& instance, Expand expand, TreeNodes nodes, std::int32_t row,
                    std::int32_t level) {
    if (!instance.tree) return RV_ERR_NO_TREE;
    const bool expands = expand == Expand::Yes;
    const RowReference record(instance.table->rows(), row);
    if (notify(instance, expands ? RVNotifyCode::TreeNodeExpanding : RVNotifyCode::TreeNodeCollapsing, row,
               level))
        return 0;
    row = record.placeIn(instance.table->rows());
    if (!setExpanded(instance, expands, nodes, row, level)) return RV_ERR_HANDLE;
    refresh(instance, Effect::Relayout);
    notify(instance, expands ? RVNotifyCode::TreeNodeExpanded : RVNotifyCode::TreeNodeCollapsed, row, level);
    return 1;
}

int selectTreeNode(RVInstance& instance, Select select, std::int32_t row, std::int32_t level) {
    if (!instance.tree) return RV_ERR_NO_TREE;
    const RowReference record(instance.table->rows(), row);
    // Accept the pending edit before the user leaves the row.
    if (notify(instance, RVNotifyCode::TreeSelectionChanging, row, level) || !acceptText(instance)) return 0;
    row = record.placeIn(instance.table->rows());
    RVTreeState& state = instance.tree->state;
    const auto selected = state.selected(instance);
    const auto node = state.node(instance, row, level);
    if (!node) return RV_ERR_HANDLE;
    if (select == Select::Yes)
        state.select(instance, node);
    else if (selected == node)
        state.select(instance, {});
    refresh(instance, Effect::Repaint);
    notify(instance, RVNotifyCode::TreeSelectionChanged, row, level);
    // Make the row of the selected node current, but no cell in it. If the node is the current row, nothing
    // changes.
    const auto now = state.selected(instance);
    constexpr int onlyTheRow = -1;
    const bool isCurrentRow = now && now->level == static_cast<std::int32_t>(instance.groups.size()) &&
                              now->row == currentDataRow(instance);
    if (now != selected && !isCurrentRow) rvSetEditCell(instance, now ? now->row : -1, onlyTheRow);
    return 1;
}

int selectNextTreeNode(RVInstance& instance, TreeStep step) {
    if (!instance.tree) return RV_ERR_NO_TREE;
    RVTreeState& state = instance.tree->state;
    const auto selected = state.selected(instance);
    if (!selected) return 0;
    const auto next = step == TreeStep::Down ? state.nextVisible(instance, *selected)
                                             : state.previousVisible(instance, *selected);
    return next ? selectTreeNode(instance, Select::Yes, next->row, next->level) : 1;
}

namespace {

std::optional<TreeNode> nodeAt(const ReportView& view, Point point) {
    if (!view.instance.tree) return std::nullopt;
    const std::vector<TreeNode> nodes = visibleTreeNodes(view, paneAt(view, point.x));
    const auto node =
        std::ranges::find_if(nodes, [&](const TreeNode& node) { return node.place.contains(point); });
    return node == nodes.end() ? std::nullopt : std::optional(*node);
}

}  // namespace

bool openTreeNodeAt(const ReportView& view, Point point) {
    RVInstance& instance = view.instance;
    const auto node = nodeAt(view, point);
    if (!node || node->level >= static_cast<std::int32_t>(instance.groups.size())) return false;
    const Point box = rvTreeGetNodeBoxPos(view, paneAt(view, point.x), *node);
    const int size = rvZoomPixelsX(instance, treeBoxSize), left = box.x - size / 2, top = box.y - size / 2;
    if (!Rect{left, top, left + size + 1, top + size + 1}.contains(point)) return false;
    expandTreeNodes(instance, node->isCollapsed ? Expand::Yes : Expand::No, TreeNodes::One, node->row,
                    node->level);
    return true;
}

bool selectTreeNodeAt(const ReportView& view, Point point) {
    RVInstance& instance = view.instance;
    const auto node = nodeAt(view, point);
    if (!node || !instance.tree->selectsByMouse) return false;
    return selectTreeNode(instance, Select::Yes, node->row, node->level) == 1;
}

}  // namespace rowvane
