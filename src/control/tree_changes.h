#pragma once

#include <cstdint>

#include "platform/draw/geometry.h"

namespace rowvane {

class RVInstance;
struct ReportView;

// These functions change tree nodes, for the host program and for the user. An event handler can refuse the
// change, and is notified afterwards. Rows and levels are numbered from 0; the level after the last group
// contains the rows themselves.
//
// The functions return 1 if they succeed and 0 if the event handler refuses. They return RV_ERR_HANDLE if the
// node doesn't exist, and RV_ERR_NO_TREE if the report isn't a tree.

enum class TreeNodes : std::uint8_t { One, Branch, Level, All };
enum class Expand : bool { No, Yes };
// TreeNodes::Level ignores the row, and TreeNodes::All ignores row and level.
int expandTreeNodes(RVInstance&, Expand, TreeNodes, std::int32_t row = -1, std::int32_t level = -1);

enum class Select : bool { No, Yes };
int selectTreeNode(RVInstance&, Select, std::int32_t row, std::int32_t level);
// Selects the visible node above or below the selected one. Returns 0 if none is selected.
enum class TreeStep : std::uint8_t { Up, Down };
int selectNextTreeNode(RVInstance&, TreeStep);

// Expands or collapses the group whose box is at this point. Returns false if there is none.
bool openTreeNodeAt(const ReportView&, Point);
// Selects the node at this point, if the definition allows this. Returns false if no node was selected.
bool selectTreeNodeAt(const ReportView&, Point);

}  // namespace rowvane
