#pragma once

#include <cstdint>

#include "platform/draw/geometry.h"

namespace rowvane {

class RVInstance;
struct ReportView;

// What hosts and users do to the nodes of a tree. The owner is asked first and told afterwards. Rows and
// levels count from 0; the rows themselves have the level behind the last group.
//
// All answer 1, 0 when the owner refuses, RV_ERR_HANDLE when there is no such node and RV_ERR_NO_TREE.

enum class TreeNodes : std::uint8_t { One, Branch, Level, All };
enum class Expand : bool { No, Yes };
// A level needs no row, and all nodes need neither.
int expandTreeNodes(RVInstance&, Expand, TreeNodes, std::int32_t row = -1, std::int32_t level = -1);

enum class Select : bool { No, Yes };
int selectTreeNode(RVInstance&, Select, std::int32_t row, std::int32_t level);
// From the selected node to the one that is shown above or below it. 0 when none is selected.
enum class TreeStep : std::uint8_t { Up, Down };
int selectNextTreeNode(RVInstance&, TreeStep);

// A click on the box of a group opens and closes it. False elsewhere.
bool openTreeNodeAt(const ReportView&, Point);
// Where the definition says so, a click beside it selects the node. False where no other node was selected.
bool selectTreeNodeAt(const ReportView&, Point);

}  // namespace rowvane
