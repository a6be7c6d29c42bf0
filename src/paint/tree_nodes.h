#pragma once

#include <cstdint>
#include <vector>

#include "layout/tree_indent.h"
#include "paint/report_view.h"

namespace rowvane {

// A node of a report with a tree. Group headers and rows are nodes. Nodes below a collapsed node aren't laid
// out.
struct TreeNode {
    std::int32_t row = 0;    // the first row of the node
    std::int32_t level = 0;  // the level of its group, from 0; rows have the number of groups as their level
    Rect place;              // in the window, over the full width of the pane
    bool isCollapsed = false;
};
// Returns the visible nodes from top to bottom.
std::vector<TreeNode> visibleTreeNodes(const ReportView&, Pane);

// Return the center of the box that expands a node, and of its icon.
Point rvTreeGetNodeBoxPos(const ReportView&, Pane, const TreeNode&);
Point rvTreeGetNodeIconPos(const ReportView&, Pane, const TreeNode&);

}  // namespace rowvane
