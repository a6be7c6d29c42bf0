#include "paint/tree_nodes.h"

#include "core/attributes/units.h"
#include "layout/borders.h"
#include "objects/tree_settings.h"

namespace rowvane {

namespace {

Point positionAt(const ReportView& view, Pane pane, const TreeNode& node, int level) {
    constexpr int margin = 4, top = 1, bottom = 2;
    const RVTree& tree = *view.instance.tree;
    const int x =
        level * rvUnitsToPixelsX(view.instance, tree.indent) + rvZoomPixelsX(view.instance, treeIconSize);
    const int inset = margin + rvZoomPixelsX(view.instance, treeBoxSize) / 2;
    const Rect& place = node.place;
    int y = (place.top + place.bottom) / 2;
    const bool hasRoom = margin < (place.height() - treeBoxSize) / 2;
    if (hasRoom && tree.iconAlignment == top) y = place.top + inset;
    if (hasRoom && tree.iconAlignment == bottom) y = place.bottom - inset;
    return {rvLayoutToWindowX(view, pane, x), y};
}

}  // namespace

std::vector<TreeNode> visibleTreeNodes(const ReportView& view, Pane pane) {
    std::vector<TreeNode> nodes;
    const RVInstance& instance = view.instance;
    if (!instance.tree) return nodes;
    const RVLayout& layout = view.layout;
    const Rect area = paneArea(view, pane);
    auto add = [&](std::int32_t row, std::int32_t level, std::int64_t top, std::int32_t height) {
        const int y = rvBandToWindowY(view, *instance.detail, top);
        const bool isGroup = level < static_cast<std::int32_t>(instance.groups.size());
        nodes.push_back({.row = row,
                         .level = level,
                         .place = {area.left, y, area.right, y + height},
                         .isCollapsed = isGroup && !instance.root->isNodeExpanded(row, level)});
    };
    const std::int64_t begin = view.scrollY, end = begin + layout.frame().rows.height;
    layout.forEachPart(begin, end, [&](const LayoutStrip& strip, std::int32_t row, std::int64_t top) {
        if (strip.kind == RVBandKind::GroupHeader && instance.tree->type == 1)
            add(row, strip.level, top, strip.height);
        if (strip.kind == RVBandKind::Detail)
            add(row, static_cast<std::int32_t>(instance.groups.size()), top, strip.height);
    });
    return nodes;
}

Point rvTreeGetNodeBoxPos(const ReportView& view, Pane pane, const TreeNode& node) {
    return positionAt(view, pane, node, node.level);
}

Point rvTreeGetNodeIconPos(const ReportView& view, Pane pane, const TreeNode& node) {
    return positionAt(view, pane, node, node.level + 1);
}

}  // namespace rowvane
