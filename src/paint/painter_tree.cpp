#include <algorithm>

#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "objects/tree_settings.h"
#include "paint/painter.h"
#include "paint/tree_nodes.h"

namespace rowvane {

namespace {

constexpr Color lineColor = 0x7A7A7A;

// Returns whether another node of this level with the same parent follows after the row.
bool hasNextSibling(const RVInstance& instance, std::int32_t row, std::int32_t level) {
    const auto levels = static_cast<std::int32_t>(instance.groups.size());
    auto next = instance.groupBreaks.from(row + 1);
    if (level == levels) {
        const bool startsGroup = next != instance.groupBreaks.starts.end() && next->row == row + 1;
        return row + 1 < instance.table->rowCount() && !startsGroup;
    }
    next = std::find_if(next, instance.groupBreaks.starts.end(),
                        [&](const GroupBreaks::Start& start) { return start.level <= level; });
    return next != instance.groupBreaks.starts.end() && next->level == level;
}

}  // namespace

// Draws a line between nodes: solid on paper, dotted on the screen.
void RVPainter::drawTreeLine(Point from, Point to) {
    if (instance_.printRun.active) return canvas_.line(from, to, {.color = lineColor});
    const bool isVertical = from.x == to.x;
    const int end = isVertical ? std::max(from.y, to.y) : std::max(from.x, to.x);
    for (int at = isVertical ? std::min(from.y, to.y) : std::min(from.x, to.x); at <= end; at += 2)
        canvas_.setPixel(isVertical ? Point{from.x, at} : Point{at, from.y}, lineColor);
}

void RVPainter::paintTreeNode(const TreeNode& node) {
    const RVTree& tree = *instance_.tree;
    const bool isGroup = node.level < static_cast<std::int32_t>(instance_.groups.size());
    auto around = [](Point center, int size) {
        const int left = center.x - size / 2, top = center.y - size / 2;
        return Rect{left, top, left + size, top + size};
    };
    if (isGroup) {
        const Point center = rvTreeGetNodeBoxPos(view_, pane_, node);
        shrDrawTreeBox(canvas_, around(center, rvZoomPixelsX(instance_, treeBoxSize)),
                       node.isCollapsed ? TreeBox::Collapsed : TreeBox::Expanded);
    }
    if (!tree.nodeIcons || static_cast<std::size_t>(node.level) >= tree.levels.size()) return;
    const RVTree::Level& level = tree.levels[static_cast<std::size_t>(node.level)];
    const AtRow at(instance_, node.row);
    const Rect place =
        around(rvTreeGetNodeIconPos(view_, pane_, node), rvZoomPixelsX(instance_, treeIconSize));
    auto icon = picture(text(node.isCollapsed ? level.collapsedIcon : level.expandedIcon),
                        {place.width(), place.height()},
                        node.isCollapsed ? level.collapsedTransparentColor : level.expandedTransparentColor);
    if (icon) shrPictureDraw(canvas_, *icon, {place.left, place.top});
}

// Draws the nodes and the lines from parents to children. A line begins below the icon of the parent, or
// below its box if there are no icons.
void RVPainter::paintTree() {
    if (!instance_.tree || update_.isEmpty()) return;
    const std::vector<TreeNode> nodes = visibleTreeNodes(view_, pane_);
    if (nodes.empty()) return;
    const RVTree& tree = *instance_.tree;
    const auto levels = static_cast<std::int32_t>(instance_.groups.size());
    const int halfBox = rvZoomPixelsX(instance_, treeBoxSize) / 2,
              halfIcon = rvZoomPixelsX(instance_, treeIconSize) / 2;
    const Rect range = paneRows();
    CanvasState state(canvas_);
    canvas_.clip(update_);

    // The lower end of what was drawn for each level, where its line continues. At first, lines come from
    // above the visible rows.
    std::vector<int> lineEnd(static_cast<std::size_t>(levels) + 2, range.top);
    auto draws = [&](std::int32_t level) {
        return tree.connectLines && level > 0 && (level < levels || tree.leafConnectLines);
    };
    auto lineX = [&](TreeNode node, std::int32_t level) {
        node.level = tree.nodeIcons ? level : level - 1;
        return rvTreeGetNodeBoxPos(view_, pane_, node).x;
    };
    for (const TreeNode& node : nodes) {
        const auto level = static_cast<std::size_t>(node.level);
        const Point box = rvTreeGetNodeBoxPos(view_, pane_, node),
                    icon = rvTreeGetNodeIconPos(view_, pane_, node);
        const int free = node.level < levels ? halfBox : 0;
        const int x = lineX(node, node.level);
        if (draws(node.level)) drawTreeLine({x, lineEnd[level]}, {x, tree.nodeIcons ? box.y - free : box.y});
        if (tree.nodeIcons && tree.connectLines && (node.level < levels || tree.leafConnectLines))
            drawTreeLine({box.x + free, box.y}, {icon.x - halfIcon, box.y});
        else if (draws(node.level))
            drawTreeLine({x, box.y}, {box.x - free, box.y});
        lineEnd[level] = tree.nodeIcons ? box.y + free : box.y;
        lineEnd[level + 1] = box.y + (tree.nodeIcons ? halfIcon : halfBox);
        paintTreeNode(node);
    }

    // Continue the lines to nodes below the visible ones.
    const TreeNode& last = nodes.back();
    for (std::int32_t level = 1; level <= std::min(last.level + 1, levels); ++level) {
        const bool goesOn =
            level <= last.level ? hasNextSibling(instance_, last.row, level) : !last.isCollapsed;
        const int x = lineX(last, level);
        if (goesOn && draws(level))
            drawTreeLine({x, lineEnd[static_cast<std::size_t>(level)]}, {x, range.bottom});
    }
}

}  // namespace rowvane
