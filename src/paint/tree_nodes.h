#pragma once

#include <cstdint>
#include <vector>

#include "layout/tree_indent.h"
#include "paint/report_view.h"

namespace rowvane {

// In a report with a tree, group headers and rows are its nodes. A node stands where the layout shows it;
// nodes below a collapsed one have no place.
struct TreeNode {
    std::int32_t row = 0;    // the first that belongs to it
    std::int32_t level = 0;  // of its group, from 0; the number of groups for a row
    Rect place;              // in the window, across the pane
    bool isCollapsed = false;
};
// Those that the view shows, from the top down.
std::vector<TreeNode> visibleTreeNodes(const ReportView&, Pane);

// The centres of the box with which a node is expanded and of its icon.
Point rvTreeGetNodeBoxPos(const ReportView&, Pane, const TreeNode&);
Point rvTreeGetNodeIconPos(const ReportView&, Pane, const TreeNode&);

}  // namespace rowvane
